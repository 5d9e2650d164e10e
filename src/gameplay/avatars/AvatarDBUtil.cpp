/*
 * Converts looks to backend records and back, compares the two, and waits for the models of a
 * look. ToDB and Encode lead from a look to bytes; Decode and FromDB lead back. SameAs runs ToDB
 * first and compares two records, so the palette of the skin, which ToDB leaves out, plays no
 * part. LoadDBAsync polls AreModelsLoaded frame by frame, and that starts the loads through
 * LoadForGood, whose static map all avatars share.
 */
#include "gameplay/avatars/AvatarDBUtil.h"

#include <algorithm>
#include <map>
#include <set>

#include "backend/api/Accounts.h"
#include "backend/calls/Messages.h"
#include "core/assets/AssetLoad.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "gameplay/avatars/AvatarModel.h"

namespace Drovix::Avatars {

Assets::AssetLoad& LoadForGood(const std::string& p_key) {
    // This is never destroyed, because the loads in it must not live longer than the loader.
    static auto& loads = *new std::map<std::string, std::shared_ptr<Assets::AssetLoad>>;
    // A new key gets a null pointer here, which counts as no load yet. A load that has failed
    // stays in the map, so the polling in _LoadDB doesn't request the same model again in every
    // frame.
    auto& load = loads[p_key];
    // Ask again each time: when all scenes have ended, the template is gone, and only a new request loads it again.
    if (!load || !load->HasFailed()) load = Assets::GetOrLoadAssetAsync(p_key);
    return *load;
}

bool AreModelsLoaded(const Avatar& p_avatar) {
    // The loop doesn't stop at a model that isn't ready, because LoadForGood also starts its load:
    // with three missing models, the first call requests all three.
    bool areLoaded = true;
    for (const Customization& worn : p_avatar.Items)
        if (worn.Asset)
            for (const std::string& model : worn.Asset->Models()) areLoaded &= LoadForGood(model).IsDone();
    return areLoaded;
}

}

namespace Drovix::DB::AvatarDBUtil {

using Avatars::Avatar;
namespace V1 = Backend::AvatarAPI::V1;

Record ToDB(const Avatar& p_avatar) {
    Record record{.Id = p_avatar.Id.value_or(""), .SkinColor = p_avatar.SkinColorInColorpalette};
    for (const auto& [item, color] : p_avatar.Items)
        if (item) record.Customizations.push_back({item->Name, color});
    for (const auto& [key, value] : p_avatar.Deformations) record.Deformations.push_back({key.value_or(""), value});
    return record;
}

/// The first difference; empty when there is none.
static std::string Difference(Record p_left, Record p_right) {
    if (p_left.Id != p_right.Id) return "Ids are different: " + p_left.Id + " != " + p_right.Id;
    if (p_left.SkinColor != p_right.SkinColor)
        return Format("Skin colors are different: %d != %d", p_left.SkinColor, p_right.SkinColor);
    // The loops below index both sides by the size of the left one, so they depend on equal
    // counts.
    if (const size_t left = p_left.Customizations.size(), right = p_right.Customizations.size(); left != right)
        return Format("Number of items are different: %zu != %zu", left, right);
    if (const size_t left = p_left.Deformations.size(), right = p_right.Deformations.size(); left != right)
        return Format("Number of deformations are different: %zu != %zu", left, right);
    // The parameters are copies, so sorting them leaves the caller's records alone. Entries with
    // the same name keep their order: hat 1, hat 2 against hat 2, hat 1 still differs in colour.
    for (Record* record : {&p_left, &p_right}) {
        std::ranges::stable_sort(record->Customizations, {}, &V1::Customization::AvatarAssetId);
        std::ranges::stable_sort(record->Deformations, {}, &V1::Deformation::Name);
    }
    for (size_t i = 0; i < p_left.Customizations.size(); ++i) {
        const V1::Customization &left = p_left.Customizations[i], &right = p_right.Customizations[i];
        if (left.AvatarAssetId != right.AvatarAssetId)
            return "Assets are different: " + left.AvatarAssetId + " != " + right.AvatarAssetId;
        if (left.Color != right.Color) return Format("Colors are different: %d != %d", left.Color, right.Color);
    }
    for (size_t i = 0; i < p_left.Deformations.size(); ++i) {
        const V1::Deformation &left = p_left.Deformations[i], &right = p_right.Deformations[i];
        if (left.Name != right.Name) return "Deformation names are different: " + left.Name + " != " + right.Name;
        if (left.Value != right.Value)
            return Format("Deformation values are different: %g != %g", left.Value, right.Value);
    }
    return {};
}

bool SameAs(const Avatar& p_avatar, const Record& p_record, bool p_logsDifference) {
    const std::string difference = Difference(ToDB(p_avatar), p_record);
    if (p_logsDifference) JDebug::Log(difference);
    return difference.empty();
}

std::vector<uint8_t> Encode(const Record& p_record) {
    const std::string bytes = EncodeRequest(Api::Avatars::Set.Row, InfoOf<Record>(), &p_record);
    return {bytes.begin(), bytes.end()};
}

std::optional<Record> Decode(const std::vector<uint8_t>& p_bytes) {
    Record record;
    if (!DecodeRequest(Api::Avatars::Set.Row, {p_bytes.begin(), p_bytes.end()}, InfoOf<Record>(), &record)) return {};
    return record;
}

Avatar FromDB(const Record& p_record) {
    Avatar avatar{.Id = p_record.Id, .SkinColorInColorpalette = p_record.SkinColor};
    // A key that the record has twice keeps its last value: 0.2 and then 0.7 gives 0.7.
    for (const auto& [name, value] : p_record.Deformations) AddOrReplaceDeformation(avatar, {name, value});
    // The views point into p_record, which outlives the set. The colour is part of the key, so
    // only a repeat with the same name and colour is skipped.
    std::set<std::pair<std::string_view, int32_t>> seen;
    for (const auto& [name, color] : p_record.Customizations) {
        if (!seen.emplace(name, color).second)
            JDebug::LogWarning("Failed to load " + GetAssetAddress(name) + ": the record has it twice");
        else if (auto item = Avatars::Item::Named(name))
            avatar.Items.push_back({std::move(item), color});
    }
    return avatar;
}

// The parameters are taken by value, because the routine may go on after LoadDBAsync has returned.
static Engine::Routine _LoadDB(Avatar p_avatar, AsyncOperation<Avatar> p_operation) {
    while (!AreModelsLoaded(p_avatar)) co_await Engine::NextFrame();
    p_operation.Complete(std::move(p_avatar));
}

// FromDB builds the look before the routine starts, so p_record needs to live only for this call.
AsyncOperation<Avatar> LoadDBAsync(const Record& p_record) {
    AsyncOperation<Avatar> operation;
    Engine::LetRun(_LoadDB(FromDB(p_record), operation));
    return operation;
}

}
