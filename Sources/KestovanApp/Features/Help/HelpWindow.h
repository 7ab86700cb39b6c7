#pragma once

#include "KestovanApp/Model/AppModel.h"

#include <QTextBrowser>

// The help pages that come with the program. Links between them stay here; all others open in the
// browser.
class HelpWindow : public QTextBrowser {
public:
    explicit HelpWindow(AppModel &model);
    // "start", "guide" or "guide#soundflow". One that isn't there is shown from the web site.
    void showPage(const QString &page);

protected:
    QVariant loadResource(int type, const QUrl &name) override;

private:
    void follow(const QUrl &link);

    AppModel &m_model;
};
