// The text for players whose game can't reach the services of their world.
#pragma once
#include <string>

namespace Drovix::UI {

/// Says what to do about it. With a bad certificate, the services were there, but this game must not trust them.
std::string ToldOfServicesAway(bool p_isCertificateBad);

}
