#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "engine/render/Pixels.h"

namespace Drovix::Crowd {

/// Shows whether names above a crowd blink: the first pictures in a row, and all changes of the names.
class Film {
public:
    Film(Contexts& p_client, std::filesystem::path p_folder) : m_client(p_client), m_folder(std::move(p_folder)) {}
    bool IsWanted() const { return !m_folder.empty(); }
    /// Call it after each picture.
    void Take();
    /// Writes the pictures, and prints the names that came and went within a second.
    void Finish() const;

private:
    struct Part {
        bool IsInPicture = false, IsShown = false;
        uint64_t LookedAtIn = 0;
        std::vector<double> ChangedAt = {};
    };

    Contexts& m_client;
    const std::filesystem::path m_folder;
    std::vector<Engine::Pixels> m_pictures;
    std::map<std::string, Part> m_parts;
    size_t m_names = 0, m_signsOnNames = 0, m_namesOnNames = 0;  // in all pictures
};

}
