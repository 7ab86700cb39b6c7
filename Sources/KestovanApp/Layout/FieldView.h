#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QLabel>
#include <QLineEdit>

// A field with its label. What is being typed is left alone until it is done.
class FieldView : public QWidget {
public:
    FieldView();
    void set(const Field &field);
    void finish();
    QSize sizeHint() const override;

protected:
    void hideEvent(QHideEvent *event) override;
    bool eventFilter(QObject *edit, QEvent *event) override;

private:
    void tell(Handler<void(QString)> call);

    Field m_now;
    QLabel m_label;
    QLineEdit m_edit;
    QAction *m_clear = nullptr; // only a search has it
};
