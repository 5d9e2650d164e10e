// Between the description of a look and the backend's record of it. Main thread only.
#pragma once
#include "core/base/AsyncOperation.h"
#include "data/avatars/Items.h"
#include "data/backend/Records.h"

namespace Drovix::DB::AvatarDBUtil {

using Record = Backend::AvatarAPI::V1::Avatar;

inline std::string GetAssetAddress(std::string_view p_name) { return Avatars::Item::AddressOf(p_name); }

Record ToDB(const Avatars::Avatar& p_avatar);
/// In whatever order items and deformations stand.
bool SameAs(const Avatars::Avatar& p_avatar, const Record& p_record, bool p_logsDifference = false);

/// As it travels in a SaveAvatar.
std::vector<uint8_t> Encode(const Record& p_record);
/// None for bytes that are no record.
std::optional<Record> Decode(const std::vector<uint8_t>& p_bytes);

/// Without the items that the content lacks.
Avatars::Avatar FromDB(const Record& p_record);
/// The same, done when the models of its items are loaded too. It never fails.
AsyncOperation<Avatars::Avatar> LoadDBAsync(const Record& p_record);

}

namespace Drovix::Assets {
class AssetLoad;
}

namespace Drovix::Avatars {

/// A body or the model of an item. They are few and shared by all avatars, so they stay loaded until the program ends.
Assets::AssetLoad& LoadForGood(const std::string& p_key);
/// Starts to load those that are not.
bool AreModelsLoaded(const Avatar& p_avatar);

}
