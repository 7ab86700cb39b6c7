#pragma once

#include "KestovanApp/Model/Loading/Loading.h"

struct Editing {
    StoredProfile base; // as it was when editing began, or when it was saved last
    Profile draft;
    bool isSaving = false;
    bool operator==(const Editing &) const = default;
};

// Changes by hand.
class Draft {
public:
    Draft(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
          LiveSettings &live, Loading &loading);

    std::optional<Editing> editing() const { return m_editing; }
    std::optional<Profile> shownProfile() const; // the draft, else the selected one
    void beginEditing(const StoredProfile &profile);
    void cancelEditing();
    void trashed(const QString &file);
    void renamed(const ProfileRef &from, const ProfileRef &to);
    // Before another is selected by hand: saved, discarded, or false: stay.
    QCoro::Task<bool> leave();
    void change(const std::function<void(Profile &)> &change);
    QStringList draftChanges() const;
    QCoro::Task<bool> saveDraft();
    QCoro::Task<Saved> setProfileRecall(StoredProfile profile, Setting setting,
                                        std::optional<Recall> choice);

private:
    QCoro::Task<QString> useLive(StoredProfile saved, QSet<QString> edited); // for the status
    QCoro::Task<> useNow(StoredProfile saved, QSet<QString> live, QString status);

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Loading &m_loading;
    QProperty<std::optional<Editing>> m_editing;
    int m_number = 0;    // of the editing that began last
    Subscription m_hold; // stays selected meanwhile
    Scope m_scope;
};
