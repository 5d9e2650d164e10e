// Systems that make one UI entity as soon as the configuration that names its template is there.
#pragma once
#include "core/assets/AssetsExtensions.h"
#include "core/systems/DrovSystem.h"
#include "data/body/Players.h"

namespace Drovix::UI {

/// Example: UISpawner<&OverlayConfigComponent::Map>. When the configuration names no template, nothing is made.
template <auto TEMPLATE>
struct UISpawner;

template <class TConfig, AssetReference TConfig::*TEMPLATE>
struct UISpawner<TEMPLATE> : DelayedInitSystem {
    bool IsReady() override { return Config().HasUnique<TConfig>(); }
    void Setup() override {
        if (const AssetReference& element = Config().Unique<TConfig>().*TEMPLATE)
            Adjust(AddEntityTemplateInstance(UI().CreateEntity(), element));
    }
    virtual void Adjust(UIEntity&) {}
};

/// The same, but it waits until the client has its player.
template <auto TEMPLATE>
struct PlayerUISpawner : UISpawner<TEMPLATE> {
    bool IsReady() override {
        return UISpawner<TEMPLATE>::IsReady() && this->Game().template Is<Players::LocalPlayer>();
    }
};

}
