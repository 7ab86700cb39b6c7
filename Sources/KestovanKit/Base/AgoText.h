#pragma once

#include <QDateTime>

// "2 hours ago", "yesterday", "3 weeks ago"; what lies ahead, by a clock set wrong, is "now".
QString agoText(const QDateTime &date, const QDateTime &now);
