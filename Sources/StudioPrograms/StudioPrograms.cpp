/*
 * Sets up both programs, each under its own bundle identifier.
 */
#include "StudioPrograms/StudioPrograms.h"

StudioPrograms::StudioPrograms(Studio &studio)
    : kestovan(studio, "com.kestovan.Kestovan"), ostrelle(studio, "com.kestovan.Ostrelle")
{
}
