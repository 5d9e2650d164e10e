/*
 * Turns the content's sound descriptions into samples that clips can play. Find reads a
 * description on the main thread and makes an empty slot for each variant. Orders for samples go
 * to a worker, at once for short sounds and on demand for long ones. Update must run regularly,
 * because only there do the finished samples reach their slots. Library, clips and orders share
 * the slots, and the use count tells whether one is still needed.
 */
#include "presentation/audio/SoundLibrary.h"

#include <map>

#include "core/assets/ArtAssets.h"
#include "core/assets/ContentFile.h"
#include "core/base/JDebug.h"
#include "core/math/Random.h"
#include "core/threads/IOThreadPool.h"

namespace Drovix::Audio::SoundLibrary {
namespace {

using Assets::CatalogueEntry;
using Assets::ContentError;

// The order holds its slot while it waits, which raises the use count. So the slot is neither
// ordered twice nor emptied meanwhile.
struct Order {
    CatalogueEntry Entry;
    int32_t Variant = 0;
    std::shared_ptr<Engine::SoundSlot> Slot;
};

// Runs on a worker, so errors end here. A failure gives an empty sound instead of null: the slot
// then counts as filled, and a broken short sound isn't ordered again.
std::shared_ptr<const Engine::StoredSound> Make(const Order& p_order) {
    try {
        return std::make_shared<Engine::StoredSound>(MakeSamples(p_order.Entry, p_order.Variant));
    } catch (const ContentError& error) {
        JDebug::LogError(error.what());
        return std::make_shared<Engine::StoredSound>();
    }
}

// Entries are never erased, and a map doesn't move its elements, so the references that Find
// returns stay valid while more sounds are read.
struct Library {
    std::map<std::string, Sound> Sounds;
    std::map<std::string, EngineSoundAssetCollection> Collections;
    IOThreadPool<Order, std::shared_ptr<const Engine::StoredSound>> Workers{Make, "sounds", 1};
};

Library& TheLibrary() {
    static Library library;
    return library;
}

bool IsLong(const Sound& p_sound) {
    constexpr float SECONDS = 5;
    return p_sound.Asset.Recipe.Length > SECONDS;
}

/// True while neither a clip nor a worker uses the slot.
bool IsUnused(const std::shared_ptr<Engine::SoundSlot>& p_slot) { return p_slot.use_count() == 1; }

// The key must be in a catalogue, because the result of the search isn't tested. Read makes sure
// of that before it creates any variants.
void Load(const Sound& p_sound, size_t p_variant) {
    TheLibrary().Workers.AddInput(
        {*Assets::AllCatalogues().Find(p_sound.Key), static_cast<int32_t>(p_variant), p_sound.Variants[p_variant]});
}

/// Reads the file at once, because the caller needs the sound's group now. The files are small, and a client reads them
/// when it starts.
void Read(const std::string& p_key) {
    Library& library = TheLibrary();
    try {
        const CatalogueEntry* entry = Assets::AllCatalogues().Find(p_key);
        if (entry && entry->Type == "EngineSoundAssetCollection") {
            auto collection = Assets::ReadContentFile<EngineSoundAssetCollection>(entry->File);
            // Find relies on this check: it dereferences the Guid of a member, and since no member
            // is itself a collection, its recursion ends after one step.
            for (const AssetReference& member : collection.SoundAssets)
                if (const auto* found = Assets::AllCatalogues().Find(member.Guid.value_or(""));
                    !found || !IsSound(*found))
                    Assets::RaiseIn(entry->File, "SoundAssets: \"" + member.Guid.value_or("") + "\" is no sound");
            if (collection.SoundAssets.empty()) Assets::RaiseIn(entry->File, "SoundAssets: is empty");
            library.Collections[p_key] = std::move(collection);
            return;
        }
        if (!entry || !IsSound(*entry)) throw ContentError("No catalogue has a sound \"" + p_key + "\"");
        Sound& sound = library.Sounds[p_key] = {p_key, Assets::ReadContentFile<EngineSoundAsset>(entry->File)};
        for (int32_t variant = 0; variant < sound.Asset.Recipe.Variants; ++variant) {
            sound.Variants.push_back(std::make_shared<Engine::SoundSlot>());
            if (!IsLong(sound)) Load(sound, variant);
        }
    } catch (const ContentError& error) {
        JDebug::LogError(error.what());
        // An entry without variants remembers the failure, so the file isn't read again and
        // NextVariant returns null.
        library.Sounds[p_key] = {p_key};
    }
}

}

// A collection draws a random member at each call, so two calls with the same key may return
// different sounds.
const Sound& Find(const std::string& p_key) {
    Library& library = TheLibrary();
    if (!library.Sounds.contains(p_key) && !library.Collections.contains(p_key)) Read(p_key);
    const auto collection = library.Collections.find(p_key);
    if (collection == library.Collections.end()) return library.Sounds.at(p_key);
    return Find(*ListExtension::Random(collection->second.SoundAssets).Guid);
}

// For a long sound this reads only the description.
void Preload() {
    for (const auto& [key, entry] : Assets::AllCatalogues().All())
        if (IsSound(entry)) Find(key);
}

void Update() {
    Library& library = TheLibrary();
    for (const auto& made : library.Workers.GetOuputs()) made->Input.Slot->Data = made->Output;
    if (Assets::KeepsAllContent) return;
    // An emptied slot makes NextVariant order the samples again.
    for (const auto& [key, sound] : library.Sounds)
        for (const auto& slot : sound.Variants)
            if (IsLong(sound) && IsUnused(slot)) slot->Data.reset();
}

bool IsSound(const CatalogueEntry& p_entry) { return p_entry.Type == "EngineSoundAsset"; }

// Full volume up to the nearest distance, then a steep fall that flattens towards the farthest.
// For 2 and 22 metres the slope starts at -1 / (20 * 0.35), about -0.14 per metre, where a
// straight line would have -0.05. The distances must differ, because their difference is a
// divisor.
Curve Rolloff(FloatRange p_distances) {
    const auto [nearest, farthest] = p_distances;
    return {{{0, 1}, {nearest, 1, 0, -1 / ((farthest - nearest) * 0.35f)}, {farthest, 0}}};
}

// Reads the description again instead of asking the library, whose maps belong to the main thread.
// A clip takes precedence over the recipe, and then the variant has no effect.
Engine::SoundData MakeSamples(const CatalogueEntry& p_sound, int32_t p_variant) {
    const auto asset = Assets::ReadContentFile<EngineSoundAsset>(p_sound.File);
    const CatalogueEntry* clip = asset.Clip ? Assets::AllCatalogues().Find(*asset.Clip.Guid) : nullptr;
    if (asset.Clip && !clip) Assets::RaiseIn(p_sound.File, "Clip: no catalogue has \"" + *asset.Clip.Guid + "\"");
    try {
        return clip ? Engine::DecodeOgg(Assets::ReadContentFile(clip->File))
                    : Engine::Synthesize(asset.Recipe, p_variant);
    } catch (const Engine::SoundError& error) {
        Assets::RaiseIn(clip ? clip->File : p_sound.File, (clip ? "" : "Recipe.") + std::string(error.what()));
    }
}

}

namespace Drovix::Audio {

// The counter is raised first, so three variants play in the order 1, 2, 0. The slot may still be
// empty when it is returned, and is filled by a later Update.
std::shared_ptr<const Engine::SoundSlot> Sound::NextVariant() const {
    if (Variants.empty()) return nullptr;
    const size_t next = ++LastVariant % Variants.size();
    if (!Variants[next]->Data && SoundLibrary::IsUnused(Variants[next])) SoundLibrary::Load(*this, next);
    return Variants[next];
}

}
