#pragma once
#include <stdexcept>
#include <string>

namespace Drovix::Engine {

/// A picture, a model or a landscape is broken. The message says where. The code that has read the file adds the file's
/// name.
struct ArtError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

inline void Demand(bool p_isSo, const char* p_otherwise) {
    if (!p_isSo) throw ArtError(p_otherwise);
}

/// Puts the place before the message of an error.
template <class TDo>
void Within(const std::string& p_place, TDo&& p_do) {
    try {
        p_do();
    } catch (const ArtError& error) {
        throw ArtError(p_place + ": " + error.what());
    }
}

/// Calls p_handle for each element of a list, and puts "Parts[2]: " before the message of an error.
template <class TList, class THandle>
void ForEachOf(const char* p_name, TList& p_list, THandle&& p_handle) {
    for (size_t i = 0; i < p_list.size(); ++i) {
        try {
            p_handle(p_list[i]);
        } catch (const ArtError& error) {
            throw ArtError(p_name + ("[" + std::to_string(i)) + "]: " + error.what());
        }
    }
}

}
