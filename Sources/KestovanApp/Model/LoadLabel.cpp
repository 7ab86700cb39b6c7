/*
 * Words a load by its source: a profile by its quoted name, the other two by fixed phrases.
 */
#include "KestovanApp/Model/Loading.h"
#include "KestovanApp/Model/Questions.h"

QString loadLabel(const LoadRequest &load)
{
    if (const auto *profile = std::get_if<ProfileRef>(&load.source))
        return Questions::quoted(profile->name);
    return std::holds_alternative<Undo>(load.source) ? "the previous preferences" : "the backup";
}
