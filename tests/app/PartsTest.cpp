#include "core/assets/AssetLoad.h"
#include "core/assets/Catalogues.h"
#include "core/assets/ContentFile.h"
#include "engine/ui/Canvas.h"
#include "tests/TestMatch.h"

namespace Drovix {
namespace {

/// This test finds a misspelt name of a part, in content or in a view, before a match does.
TEST(Content, HasThePartsThatItsComponentsNeed) {
    const TestMatch match({ETarget::Client});
    const auto isObject = [](const auto& p_entry) { return p_entry.Type == "Object" || p_entry.Type == "Screen"; };
    std::string texts;
    for (const auto& [key, entry] : Assets::AllCatalogues().All())
        if (isObject(entry) && !entry.IsBaked) texts += Assets::ReadContentFile(entry.File);
    for (const auto& [key, entry] : Assets::AllCatalogues().All()) {
        // An object that others copy may leave parts to them.
        if (!isObject(entry) || texts.find("\"Template\": \"" + key + "\"") != texts.npos) continue;
        const auto asset = Assets::GetOrLoadAssetAsync(key);
        Assets::FinishLoads();
        ASSERT_TRUE(asset->Prefab()) << key;
        Engine::Object& canvas = Engine::Object::Create("Canvas");
        if (entry.Type == "Screen") canvas.Add<Engine::Canvas>();
        const size_t known = match.Log.Lines().size();
        asset->Prefab()->Clone(&canvas);
        const auto lines = match.Log.Lines();
        for (size_t i = known; i < lines.size(); ++i)
            if (lines[i].Text.find(" needs a part ") != std::string::npos)
                ADD_FAILURE() << key << ": " << lines[i].Text;
        canvas.DestroyNow();
    }
}

}
}
