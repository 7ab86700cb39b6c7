#pragma once

#include "KestovanKit/Surfaces/PortableLayout.h"

#include <QDateTime>

// A session's layouts in a file of their own, to be imported into others.
struct S6LayoutsFile {
    QString format; // `formatName`
    int version = 1;
    QString session;
    QDateTime exported;
    QList<PortableLayout> layouts;

    static QString formatName(const QString &program) { return program + " S6 Layouts"; }

    template <class Members>
    static void members(Members &m)
    {
        m("format", &S6LayoutsFile::format);
        m("version", &S6LayoutsFile::version);
        m("session", &S6LayoutsFile::session);
        m("exported", &S6LayoutsFile::exported);
        m("layouts", &S6LayoutsFile::layouts);
    }
};
