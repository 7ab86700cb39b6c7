#pragma once

class QString;
class Studio;

// Profiles as guests bring them on a drive: Anna's differs little from what this Mac holds now,
// Ben's and Chloe's more, Dana's comes from a rig with other plug-ins, and one is damaged. Leaves a
// folder that has profiles already as it is.
void putGuestProfiles(Studio &studio, const QString &folder);
// Those of the people who work at this Mac, where the main application keeps them.
void putProfiles(Studio &studio);
