#pragma once

#include "KestovanKit/Base/Record.h"
#include "Mac/Mac.h"

class S6Session;

// A console's data for a session that has never been on one, made from what another session has.
namespace S6Blank {

struct Template {
    QString system;
    QString xml;
    QString from; // the session's name

    template <class Members>
    static void members(Members &m)
    {
        m("system", &Template::system);
        m("xml", &Template::xml);
        m("from", &Template::from);
    }
    bool operator==(const Template &) const = default;
};

QString templatePath(const AnyThread &mac);
// Keeps the session's document for later. Without a word when it can't.
void learn(const AnyThread &mac, const S6Session &session);
// What was learned last, else what comes with the program.
std::optional<Template> titleTemplate(const AnyThread &mac);

// "Pro Tools 24Mac"
QString appName(const std::optional<QString> &proToolsVersion);
// The document with one empty layout, no locked faders and no knob maps.
QByteArray blank(const AnyThread &mac, const QByteArray &document, const QString &session);
// What follows the header of the session's block around a document.
QByteArray blockContents(const QByteArray &document);

} // namespace S6Blank
