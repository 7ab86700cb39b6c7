#pragma once

#include "KestovanApp/Model/Console/S6EditorModel.h"

// Finds the tracks of a session by name: exactly, else whatever the case and the blanks around it.
class S6TrackNames {
public:
    explicit S6TrackNames(const QList<S6::Track> &tracks);
    std::optional<S6::Track> find(const QString &name) const;
    struct Missing {
        QStringList names; // each once
        int unnamed = 0;   // faders whose names the console lost
        qsizetype count() const { return names.size() + unnamed; }
        bool isEmpty() const { return !count(); }
    };
    Missing missing(const PortableLayout &layout) const;
    S6::Strips strips(const PortableLayout &layout) const;

private:
    QHash<QString, S6::Track> m_exact, m_loose;
};

// Layouts on their way between sessions, files and profiles. Their tracks are found by name.
class S6LayoutImport {
public:
    struct Source {
        QString name;
        QList<PortableLayout> layouts;
        std::optional<QString> profile; // its file, when it is one
        bool operator==(const Source &) const = default;
    };

    S6LayoutImport(Mac &mac, S6EditorModel &editor) : m_mac(mac), m_editor(editor) {}

    const std::optional<Source> &source() const { return m_source.value(); }
    // A session, template or layouts file. Any thread; throws Failure with a finished sentence.
    static Source read(Mac &mac, const QString &path);
    void setSource(std::optional<Source> source);

    // Whoever imports asks about a taken name and missing tracks first.
    bool hasLayout(const QString &name) const { return find(name).has_value(); }
    QString uniqueName(const QString &name) const;
    S6TrackNames tracks() const; // of the open session
    S6TrackNames::Missing missing(const PortableLayout &layout) const;
    static int unnamed(const QList<PortableLayout> &layouts);
    void add(const PortableLayout &layout, const QString &name);
    void replace(const PortableLayout &layout); // the one with its name

    QList<PortableLayout> layoutsForProfile(bool all) const;
    QByteArray exportData() const; // a layouts file; throws PrefsError without a session

private:
    std::optional<int> find(const QString &name) const;

    Mac &m_mac;
    S6EditorModel &m_editor;
    QProperty<std::optional<Source>> m_source;
};
