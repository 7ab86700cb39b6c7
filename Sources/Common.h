#pragma once

// Compiled once for all; every file still names what it needs.
#include <QCoroTask>
#include <QDateTime>
#include <QHash>
#include <QList>
#include <QMap>
#include <QProperty>
#include <QRegularExpression>
#include <QSet>
#include <QStringList>
#include <algorithm>
#include <chrono>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <ranges>
#include <variant>
