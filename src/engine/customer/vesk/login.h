#pragma once

#include "engine/customer/vesk/station.h"

// The administrator's and the engineers' passwords; `role` is one of their modes. Blanks at the ends of a
// password don't count. Hashing takes a moment, in which the program goes on.
namespace engine::customer::vesk {

bool passwordMatches(const TSetupData &setup, Mode role, const QString &typed);
void setPassword(TSetupData &setup, Mode role, const QString &typed);
// Older setup files keep their passwords in Base64.
void hashOlderPasswords(TSetupData &setup);

} // namespace engine::customer::vesk
