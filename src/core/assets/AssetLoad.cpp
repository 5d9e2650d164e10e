/*
 * Loads assets by key on the main thread while workers read the files. AssetLoader::Load starts
 * the dependencies before the asset itself and remembers loads only weakly, so their holders
 * decide how long they live. Update stores what the workers hand back, and IsDone completes a load
 * once it has been read and its dependencies are done. Finish then builds the prefab, for which
 * those of the dependencies must exist. Nothing completes by itself: somebody has to keep calling
 * IsDone, which also runs Update.
 */
#include "core/assets/AssetLoad.h"

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <thread>
#include <unordered_map>

#include "core/assets/ArtAssets.h"
#include "core/assets/ContentFile.h"
#include "core/assets/EntityTemplate.h"
#include "core/assets/SceneComponents.h"
#include "core/base/JDebug.h"
#include "core/threads/IOThreadPool.h"
#include "engine/ComponentTypes.h"
#include "engine/Layers.h"
#include "engine/MainThread.h"

namespace Drovix::Assets {

/// Every asset that somebody holds, and the workers that read them.
class AssetLoader {
public:
    static AssetLoader& Instance() {
        static AssetLoader loader;
        return loader;
    }

    // Requests for one key share a load while somebody holds it. A key that cannot be started
    // gives a finished load without content, which is not remembered, so the next request logs the
    // problem again.
    std::shared_ptr<AssetLoad> Load(const std::string& p_key) {
        Engine::AssertMainThread();
        const CatalogueEntry* entry = AllCatalogues().Find(p_key);
        if (!entry) return Fail(p_key, "no catalogue has it");
        // Must come before the lookup below, which would return the load that is just being
        // started. A load that held itself as a dependency would never be freed.
        if (std::ranges::find(m_starting, p_key) != m_starting.end()) return Fail(p_key, "depends on itself");
        std::weak_ptr<AssetLoad>& known = m_loads[p_key];
        // When all scenes end, prefabs are destroyed even if somebody still holds them.
        if (auto load = known.lock(); load && !load->HasLostPrefab()) return load;
        auto load = std::make_shared<AssetLoad>(p_key);
        known = load;
        m_starting.push_back(p_key);
        for (const std::string& dependency : entry->Dependencies) load->m_dependencies.push_back(Load(dependency));
        m_starting.pop_back();
        // The worker gets a copy of the entry and a weak pointer, so the queue does not keep a
        // load alive that everybody has let go.
        m_readers.AddInput({*entry, std::string(Catalogues::PartOf(p_key)), load});
        return load;
    }

    /// Hands out what the workers have read.
    void Update() {
        for (const auto& read : m_readers.GetOuputs()) {
            const auto load = read->Input.Load.lock();
            if (!load) continue;
            // Read is not yet done: dependencies may still be on their way, so m_isDone is left to
            // IsDone.
            load->m_isRead = true;
            load->m_content = std::move(read->Output.Content);
            if (!read->Output.Error.empty()) JDebug::LogError(read->Output.Error);
        }
    }

    std::vector<std::shared_ptr<AssetLoad>> Unfinished() const {
        std::vector<std::shared_ptr<AssetLoad>> loads;
        for (const auto& [key, known] : m_loads)
            if (auto load = known.lock(); load && !load->m_isDone) loads.push_back(std::move(load));
        return loads;
    }

    /// A worker may still read for a load that nobody holds any more.
    void AwaitWorkers() { m_readers.Wait(); }

private:
    struct File {
        CatalogueEntry Entry;
        std::string Part;
        std::weak_ptr<AssetLoad> Load;
    };
    struct Read {
        AssetContent Content;
        std::string Error;
    };

    // Turns an exception into an error text that Update can log on the main thread. The content
    // then stays empty, which is how HasFailed recognises a failed load.
    static Read ReadFile(const File& p_file) {
        try {
            if (KeepsAllContent) return {KeptContent(p_file), {}};
            return {ReadAsset(p_file.Entry, AllCatalogues(), p_file.Part), {}};
        } catch (const std::exception& error) {
            return {{}, error.what()};
        }
    }

    /// Reads a file again only when it has changed.
    static AssetContent KeptContent(const File& p_file) {
        static std::mutex s_mutex;
        static auto& kept = *new std::map<std::array<std::string, 3>, AssetContent>;
        // The text of the file is part of the key, so a changed file is not found and is read
        // anew. The content of the older text stays in the map.
        const std::array key{p_file.Entry.File, p_file.Part, ReadContentFile(p_file.Entry.File)};
        // Held through ReadAsset as well, so workers never read the same content twice, but they
        // read one after the other here.
        const std::lock_guard lock(s_mutex);
        const auto found = kept.find(key);
        if (found != kept.end()) return found->second;
        return kept[key] = ReadAsset(p_file.Entry, AllCatalogues(), p_file.Part);
    }

    static std::shared_ptr<AssetLoad> Fail(const std::string& p_key, const std::string& p_problem) {
        JDebug::LogError("Asset \"" + p_key + "\": " + p_problem);
        auto load = std::make_shared<AssetLoad>(p_key);
        load->m_isRead = load->m_isDone = true;
        return load;
    }

    std::unordered_map<std::string, std::weak_ptr<AssetLoad>> m_loads;
    std::vector<std::string> m_starting;  ///< each depends on the next one
    IOThreadPool<File, Read> m_readers{ReadFile, "content", 2};
};

AssetLoad::AssetLoad(std::string p_key) : m_key(std::move(p_key)) {}

AssetLoad::~AssetLoad() {
    if (m_prefab) m_prefab->Destroy();
}

// Completes the load as well as asking, so the prefab is built during this call. all_of stops at
// the first dependency that is not done; those behind it get their turn in a later call.
bool AssetLoad::IsDone() {
    if (m_isDone) return true;
    AssetLoader::Instance().Update();
    if (!m_isRead || !std::ranges::all_of(m_dependencies, &AssetLoad::IsDone)) return false;
    // Set before Finish, which calls HasFailed, and that is false for every load that is not done.
    m_isDone = true;
    Finish();
    return true;
}

const AnyComponent& AssetLoad::Value() const {
    static const AnyComponent NONE;
    const auto* value = std::get_if<AnyComponent>(&m_content);
    return m_isDone && value ? *value : NONE;
}

// Asks the dependencies too, since a scene has no prefab of its own but copies theirs. Moving the
// components out in Finish leaves the kind of content as it was, so the test also holds for entity
// templates.
bool AssetLoad::HasLostPrefab() const {
    const bool hadOne =
        std::holds_alternative<ObjectContent>(m_content) || std::holds_alternative<EntityTemplateContent>(m_content);
    return (m_isDone && hadOne && !m_prefab) || std::ranges::any_of(m_dependencies, &AssetLoad::HasLostPrefab);
}

void AssetLoad::Finish() {
    const auto broken = std::ranges::find_if(m_dependencies, &AssetLoad::HasFailed);
    if (broken != m_dependencies.end() && !HasFailed()) {
        JDebug::LogError("Asset \"" + m_key + "\": depends on \"" + (*broken)->Key() + "\", which is broken");
        // Empty content makes this load count as failed too, so the failure passes on to whatever
        // depends on it.
        m_content = {};
    }
    if (const auto* object = std::get_if<ObjectContent>(&m_content)) {
        // Create needs a parent, so an unnamed object serves during the build. The prefab is taken
        // out of it before it is destroyed.
        Engine::Object& parent = Engine::Object::Create("", Engine::Scene::Templates());
        m_prefab = Create(*object, parent);
        m_prefab->SetParent(nullptr, EParentingMode::KeepLocalValues);
        parent.Destroy();
    } else if (auto* entity = std::get_if<EntityTemplateContent>(&m_content)) {
        m_prefab = Engine::Object::Create(m_key, Engine::Scene::Templates());
        m_prefab->Add<Templates::EntityTemplate>(std::move(entity->Components));
    }
}

Engine::Scene* AssetLoad::CreateScene(Engine::Scene::EPhysics p_physics) const {
    const auto* content = std::get_if<SceneContent>(&m_content);
    if (!m_isDone || !content) return nullptr;
    Engine::Scene& scene = Engine::Scene::Create(m_key, p_physics);
    // The objects are complete before their hooks run, because they are made among the templates.
    Engine::Object& parent = Engine::Object::Create("", Engine::Scene::Templates());
    // The content is only read and never moved from, so each call can build the scene again.
    for (const ObjectContent& root : content->Roots) Create(root, parent).MoveTo(scene);
    parent.Destroy();
    return &scene;
}

Engine::Object& AssetLoad::Create(const ObjectContent& p_object, Engine::Object& p_parent) const {
    const ObjectValues& values = p_object.Values;
    const std::string name = values.Name.value_or(values.Template.value_or(m_key));
    Engine::Object* object = nullptr;
    if (values.Template) {
        // ReadTree has made sure that the template is among the dependencies, and they are done
        // before this runs. Without a prefab there, a new object is made below.
        const auto original = std::ranges::find(m_dependencies, *values.Template, &AssetLoad::Key);
        if (const Engine::Object* prefab = (*original)->Prefab()) object = &prefab->Clone(&p_parent, name);
    }
    if (!object) {
        object = &Engine::Object::Create(name, p_parent.Scene());
        object->SetParent(&p_parent, EParentingMode::KeepLocalValues);
    }
    // Default values set nothing, so a copy stays as Clone made it. IsActive true does not switch
    // on a copy that is off.
    if (!values.Tag.empty()) object->SetTag(values.Tag);
    if (!values.Layer.empty()) object->SetLayer(Engine::LayerNamed(values.Layer));
    if (!values.IsActive) object->SetActive(false);
    // A copy keeps the pose of its template, seen from the place that it gets.
    const Quaternion rotation = Quaternion::FromEuler(values.Rotation);
    // With Position (1, 0, 0), no rotation, a Scale of 2 on each axis and a template at (0, 1, 0),
    // the copy lands at (1, 2, 0). A template scale of 3 becomes 6.
    object->SetLocalPosition(values.Position + rotation * Scale(values.Scale, object->LocalPosition()));
    object->SetLocalRotation(rotation * object->LocalRotation());
    object->SetLocalScale(Scale(values.Scale, object->LocalScale()));
    for (const auto& [type, settings] : p_object.Components)
        type->Set(type->Add(*object), SettingsOf(*type)->ValueOf(settings));
    for (const ObjectContent& child : p_object.Children) Create(child, *object);
    return *object;
}

std::shared_ptr<AssetLoad> GetOrLoadAssetAsync(const std::string& p_key) { return AssetLoader::Instance().Load(p_key); }

bool FinishLoads() {
    // The list holds its loads, so none is freed while this waits for it.
    const auto loads = AssetLoader::Instance().Unfinished();
    for (const auto& load : loads)
        while (!load->IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    AssetLoader::Instance().AwaitWorkers();
    return !loads.empty();
}

// --- Prefabs that outlive their requests

struct KeptPrefab {
    std::shared_ptr<AssetLoad> Load;
    uint32_t Count = 0;
};
static std::unordered_map<const Engine::Object*, KeptPrefab>& KeptPrefabs() {
    // Never destroyed, so loads that are still kept do not destroy their prefabs while the program
    // exits.
    static auto& kept = *new std::unordered_map<const Engine::Object*, KeptPrefab>;
    return kept;
}

void KeepPrefab(std::shared_ptr<AssetLoad> p_request) {
    KeptPrefab& kept = KeptPrefabs()[p_request->Prefab()];
    // The address of a destroyed prefab may come back for a new one. A different load under it
    // replaces the old one and counts from 0 again.
    if (kept.Load != p_request) kept = {std::move(p_request)};
    ++kept.Count;
}

// The last release lets go of the load, and the prefab ends with it unless somebody else still
// holds the load. A prefab that is not kept is ignored.
void ReleasePrefab(const Engine::Object& p_prefab) {
    const auto kept = KeptPrefabs().find(&p_prefab);
    if (kept != KeptPrefabs().end() && --kept->second.Count == 0) KeptPrefabs().erase(kept);
}

}
