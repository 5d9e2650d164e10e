// Avatars of the content, without any entity.
#pragma once
#include "core/assets/AssetLoad.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/avatars/AvatarModel.h"
#include "presentation/avatars/AvatarView.h"
#include "tests/TestMatch.h"

namespace Drovix::Avatars {

struct TestAvatars {
    // Gives back a renderer that has its look but no body yet; the caller has to apply it.
    AvatarRenderer& Add(const AuthoredAvatar& p_look = {}) {
        const Assets::AssetLoad& object = LoadForGood("AvatarObject");
        Assets::FinishLoads();
        AvatarRenderer& renderer = *object.Prefab()->Clone().Find<AvatarRenderer>();
        // The default look from the game's configs becomes the base, before the caller's own look
        // is set.
        for (const AnyComponent& config : TestMatch::ConfigsOfGame())
            if (config.Is<AvatarConfigComponent>())
                renderer.SetAvatarBase(ToAvatar(config.As<AvatarConfigComponent>().DefaultAvatar));
        renderer.SetAvatar(ToAvatar(p_look));
        return renderer;
    }
    /// Runs frames until everything that was applied has been loaded.
    static void Settle() {
        // A frame may ask for new loads, so both take turns until a round finds none.
        do Engine::RunFrame(1 / 30.0);
        while (Assets::FinishLoads());
        Engine::RunFrame(1 / 30.0);
    }

    TestMatch Content{std::vector<ETarget>{}};
};

}
