#pragma once
#include <map>
#include <string>
#include <vector>

#include "core/assets/AssetContent.h"

namespace Drovix::Assets {

/// The objects of one file.
struct ObjectFile {
    std::string File;
    std::vector<ObjectContent> Roots;
};

/// Takes the objects of a content folder by key. Lists each PartName in the settings of their components that no object
/// has, one line each.
std::vector<std::string> CheckParts(const std::map<std::string, ObjectFile>& p_files);

}
