// Converts between the description of a look and the backend's record of it. Main thread only.
#pragma once
#include "core/base/AsyncOperation.h"
#include "data/avatars/Items.h"
#include "data/backend/Records.h"

namespace Drovix::DB::AvatarDBUtil {

using Record = Backend::AvatarAPI::V1::Avatar;

inline std::string GetAssetAddress(std::string_view p_name) { return Avatars::Item::AddressOf(p_name); }

Record ToDB(const Avatars::Avatar& p_avatar);
/// The order of items and deformations doesn't matter.
bool SameAs(const Avatars::Avatar& p_avatar, const Record& p_record, bool p_logsDifference = false);

/// The bytes of a record, as the input SaveAvatar contains them.
std::vector<uint8_t> Encode(const Record& p_record);
/// None for bytes that are no record.
std::optional<Record> Decode(const std::vector<uint8_t>& p_bytes);

/// Items that the content doesn't have are left out.
Avatars::Avatar FromDB(const Record& p_record);
/// Does the same, and ends when the models of all items are loaded. It never fails.
AsyncOperation<Avatars::Avatar> LoadDBAsync(const Record& p_record);

}

namespace Drovix::Assets {
class AssetLoad;
}

namespace Drovix::Avatars {

/// Loads a body or the model of an item. There are only few, and all avatars share them, so they stay loaded until the
/// program ends.
Assets::AssetLoad& LoadForGood(const std::string& p_key);
/// True when all models of an avatar are loaded. Starts to load those that are missing.
bool AreModelsLoaded(const Avatar& p_avatar);

}
