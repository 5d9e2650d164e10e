#pragma once
#include <string>
#include <vector>

namespace Drovix::Services {

class Store;

/// Things that users own or wear although the content no longer has them; one line for each. They don't get it, but it
/// stays in the database, in case the content has it again one day.
std::vector<std::string> ListRemoved(Store& p_store);

}
