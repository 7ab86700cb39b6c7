#pragma once

#include <QString>

// The product's web site. The address is one that is reserved for examples.
namespace HelpLinks {
inline const QString site = QStringLiteral("https://kestovan.example");
inline const QString support = site + "/support";
} // namespace HelpLinks
