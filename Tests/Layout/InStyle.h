#pragma once

#include "KestovanApp/Layout/Style.h"

#include <QApplication>
#include <QTest>

// Tests of windows run with the programs' own style, which decides what shows and how wide it is.
template <class Test>
int runInStyle(int argc, char **argv)
{
    QApplication application(argc, argv);
    application.setStyle(new Style);
    application.setQuitOnLastWindowClosed(false);
    Test test;
    return QTest::qExec(&test, argc, argv);
}
