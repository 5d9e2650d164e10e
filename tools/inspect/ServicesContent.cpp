/*
 * Compares the catalogue of the services with the game's own content and collects a line of text
 * for whatever doesn't fit. Comparison does all of this in its constructor: it begins with the
 * problems that the services' files have by themselves, loads the game's catalogues and then goes
 * through world, bots, cards and items. These checks look assets up by key, read them from the
 * game's content and report through Need or straight into Problems. A difference doesn't end the
 * run, but an exception does, and its message then becomes the whole result.
 */
#include "tools/inspect/ServicesContent.h"

#include <algorithm>
#include <set>

#include "core/assets/AssetContent.h"
#include "core/assets/Catalogues.h"
#include "core/assets/ComponentNumbers.h"
#include "core/localization/TermTable.h"
#include "core/types/TypeTable.h"
#include "data/ai/AIState.h"
#include "data/avatars/Items.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/net/NetworkConfig.h"
#include "data/realm/RealmDesign.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "engine/render/RenderMesh.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "services/Catalogue.h"

namespace Drovix::Inspect {
namespace {

class Comparison {
public:
    Comparison(const std::filesystem::path& p_folder, const Services::Catalogue& p_services)
        : Problems(Services::ProblemsOf(p_services)), m_services(p_services) {
        // This has to come before the comparisons, since they look everything up in m_game.
        Assets::ContentCatalogsInitializer::Load(p_folder, m_game);
        CompareWorld();
        CompareBots();
        CompareCards();
        CompareItems();
    }

    std::vector<std::string> Problems;

private:
    // p_file is the bare name: "Cards" is reported as "services/Cards.json: ...". The text is put
    // together by the caller even if p_isSo holds, so it must be valid to build in both cases.
    void Need(bool p_isSo, const std::string& p_file, const std::string& p_problem) {
        if (!p_isSo) Problems.push_back("services/" + p_file + ".json: " + p_problem);
    }

    /// The asset of that key, or the components of an entity template.
    std::vector<AnyComponent> ValuesOf(const std::string& p_key) const {
        // A key that isn't in the catalogue and an asset of another sort both give an empty list,
        // so Read returns nothing for either.
        const Assets::CatalogueEntry* entry = m_game.Find(p_key);
        if (!entry) return {};
        const Assets::AssetContent content = Assets::ReadAsset(*entry, m_game);
        if (const auto* value = std::get_if<AnyComponent>(&content)) return {*value};
        if (const auto* entity = std::get_if<Assets::EntityTemplateContent>(&content)) return entity->Components;
        return {};
    }

    template <class T>
    std::optional<T> Read(const std::string& p_key) const {
        // If several components have the type, the first one counts.
        for (const AnyComponent& value : ValuesOf(p_key)) {
            if (value.Is<T>()) return value.As<T>();
        }
        return std::nullopt;
    }

    template <class T>
    T Config(const std::string& p_key) const {
        // A missing asset is compared as a default T. The checks thus go on without a special
        // case, and the gap shows up as a difference from the default values.
        return Read<T>(p_key).value_or(T());
    }

    void CompareWorld() {
        const Services::WorldSettings& world = m_services.World;
        const auto network = Config<Networking::NetworkConfigComponent>("NetworkConfig");
        Need(network.World == world.Name && network.WorldInstance == world.Instance, "World",
             "Name and Instance are not those of NetworkConfig");
        Need(Config<Episodes::Matchmaking::MatchmakingConfigComponent>("MatchmakingConfig").MaxPlayersPerFaction ==
                 world.MaxPlayersPerFaction,
             "World", "MaxPlayersPerFaction is not that of MatchmakingConfig");
        // Sets are compared, so neither order nor repetition matters, but a faction that only one
        // side has is reported. FactionsConfig merely refers to its clubs, so each has to be read
        // for its name; a club that can't be found adds nothing and is missed in the comparison.
        std::set<std::string> factions;
        for (const AssetReference& club : Config<Factions::FactionsConfigComponent>("FactionsConfig").Clubs) {
            if (const auto faction = Read<Factions::Faction>(club.RuntimeKey().value_or("")))
                factions.insert(faction->Name.value_or(""));
        }
        Need(factions == std::set(world.Factions.begin(), world.Factions.end()), "World",
             "Factions are not those of FactionsConfig");
    }

    void CompareBots() {
        const auto bots = Config<AI::PlayerBotConfigComponent>("PlayerBotConfig");
        // The list that holds an id decides the faction: a bot listed in FixersAccounts must exist
        // and have the faction "fixers". A bot with the wrong faction gets the same message as a
        // missing one.
        for (const auto& [faction, ids] : {std::pair{"fixers", bots.FixersAccounts}, {"occult", bots.OccultAccounts}}) {
            for (const Text& id : ids) {
                const Services::BotAccount* bot = Services::FindById(m_services.Bots, id.value_or(""));
                Need(bot && bot->Faction == faction, "Bots",
                     "PlayerBotConfig needs \"" + id.value_or("") + "\" of the faction " + faction);
            }
        }
        for (const GD::GameDesignComponent& placed : Config<GD::RealmDesign>("RealmDesign").Components) {
            const std::string& look = placed.Npc.AvatarId;
            // A bot's look is named after its id: the AvatarId "rex-look" needs a bot with the Id
            // "rex". A placed component without an AvatarId needs no bot.
            const bool isOfBot = std::ranges::any_of(
                m_services.Bots, [&](const Services::BotAccount& p_bot) { return p_bot.Id + "-look" == look; });
            Need(look.empty() || isOfBot, "Bots",
                 "\"" + placed.GdId + "\" of RealmDesign.json needs the bot of \"" + look + "\"");
        }
    }

    void CompareCards() {
        for (const Services::CardTemplate& card : m_services.Cards) {
            const Assets::CatalogueEntry* entry = m_game.Find(card.Id);
            Need(entry && entry->Type == "EntityTemplate", "Cards", "the game has no template \"" + card.Id + "\"");
            // FindValue needs somewhere to write the value; only its answer is used here.
            Cards::ECardCategory category{};
            Need(FindValue(card.Category, category), "Cards", "the game has no category \"" + card.Category + "\"");
            // The name is checked through its translation: if there is none, the term itself comes
            // back, and CheckText recognises it by its "Cards/".
            CheckText(card.Id, Localization::TermTable::Translate({Cards::TermOf("Cards/NAME/", card.Name)}));
            for (const ObjectReference& effect : Config<Cards::CardEffects>(card.Id).EffectTemplates)
                CheckEffect(effect.RuntimeKey().value_or(""));
        }
        for (const ObjectReference& card : Config<Cards::CardsConfigComponent>("CardsConfig").DefaultDeck) {
            const std::string id = card.RuntimeKey().value_or("");
            Need(Services::FindById(m_services.Cards, id), "Cards", "the default deck needs \"" + id + "\"");
        }
        // This is the opposite direction, from the game to the services. Only templates with
        // CardEffects count as cards, so other templates in the same folder may do without a row.
        // The lookup by id comes first because it spares reading the file of a card that is
        // listed.
        for (const auto& [key, entry] : m_game.All()) {
            if (entry.Type == "EntityTemplate" && entry.File.find("/cards/") != entry.File.npos)
                Need(Services::FindById(m_services.Cards, key) || !Read<Cards::CardEffects>(key), "Cards",
                     "no player gets the card \"" + key + "\": it needs a row here");
        }
        for (const Services::Booster& booster : m_services.Boosters)
            Need(Read<Cards::Booster>(booster.Id).has_value(), "Boosters",
                 "the game has no booster \"" + booster.Id + "\"");
    }

    /// Checks the text that a card shows for an effect.
    void CheckEffect(const std::string& p_key) {
        // The helpers are chosen by what an entity holds, so the effect's template is turned into
        // a real entity first, in contexts made for a client.
        CardsEntity& effect = m_role.cards.CreateEntity();
        for (const AnyComponent& component : ValuesOf(p_key)) {
            const ComponentNumber number = Assets::NumberIn("Cards", component);
            // Components that have no number among those of "Cards" can't be put on this entity
            // and are skipped.
            if (number != NO_NUMBER) effect.Entity::Put(number, component);
        }
        const Cards::EffectHelper* kind = Cards::EffectHelpers::GetHelper(effect);
        const Cards::EffectConditionHelper* condition = Cards::EffectConditionHelpers::GetHelper(effect);
        Need(kind && condition, "Cards", "the effect \"" + p_key + "\" must have one effect and one condition");
        // The helpers may be null here, since Need only reports and doesn't stop. One that was
        // found still has its text checked.
        if (kind) CheckText(p_key, kind->GetEffectText({}, std::array{&std::as_const(effect)}));
        if (condition) CheckText(p_key, condition->GetConditionText(effect));
    }

    /// A missing term is shown as it is.
    void CheckText(const std::string& p_key, const std::string& p_text) {
        const size_t term = p_text.find("Cards/");
        const bool areTermsLoaded = !Localization::TermTable::Languages().empty();  // else another check says why
        // The message is built even when no term was found. Then term is npos, and substr would
        // throw for a start beyond the end; std::min turns it into the length of the text, which
        // gives an empty string.
        Need(term == p_text.npos || !areTermsLoaded, "Cards",
             "\"" + p_key + "\" has no text: write the term \"" + p_text.substr(std::min(term, p_text.size())) + "\"");
    }

    void CompareItems() {
        for (const Services::AvatarItem& listed : m_services.AvatarItems) {
            const std::string key = Avatars::Item::AddressOf(listed.Id);
            const auto asset = Read<Avatars::ItemAsset>(key);
            Need(asset.has_value(), "AvatarItems", "the game has no \"" + key + "\"");
            // The number from the services is turned into the enum unchecked, so a value without a
            // name is how an unknown body part shows.
            Need(!NameOf(Avatars::EBodyPart{listed.BodyPart}).empty(), "AvatarItems",
                 listed.Id + " is for no body part");
            // What follows compares values of the asset. Its absence has been reported above.
            if (!asset) continue;
            const Avatars::Item item(listed.Id, *asset);
            Need(item.BodyPart() == Avatars::EBodyPart{listed.BodyPart} && asset->Tier.Cost == listed.Cost &&
                     asset->Tier.MinLevelToUnlock == listed.Level,
                 "AvatarItems", listed.Id + " has another body part, cost or level in the game");
            CheckShapes(item);
        }
    }

    // Looks through the blend shapes of the item's mesh for names with a space. An item whose
    // model isn't in the catalogue, or whose model is no RenderMesh, has nothing to look through.
    void CheckShapes(const Avatars::Item& p_item) {
        const Assets::CatalogueEntry* model = m_game.Find(p_item.Asset.Mesh.RuntimeKey().value_or(""));
        if (!model) return;
        const Assets::AssetContent content = Assets::ReadAsset(*model, m_game);
        // This points into content, which therefore has to live until the loop ends. It is null
        // for other sorts of content, and the loop's condition then ends it at once.
        const auto* mesh = std::get_if<std::shared_ptr<const Engine::RenderMesh>>(&content);
        for (size_t i = 0; mesh && i < (*mesh)->BlendShapes.size(); ++i)
            if (const std::string& shape = (*mesh)->BlendShapes[i].Name; shape.find(' ') != shape.npos)
                Problems.push_back(model->File + ": the shape \"" + shape +
                                   "\" would never follow the body's: write \"_\" for a space");
    }

    // Only a reference: the catalogue must live as long as the comparison.
    const Services::Catalogue& m_services;
    Assets::Catalogues m_game;
    Contexts m_role{ETarget::Client, nullptr};  ///< for entities that are made from templates
};

}

std::vector<std::string> CheckServicesContent(const std::filesystem::path& p_folder) {
    try {
        // The catalogue is a temporary that lives until the end of this statement, which is long
        // enough because the constructor does all the work.
        return Comparison(p_folder, Services::ReadCatalogue(p_folder / "services")).Problems;
    } catch (const std::exception& error) {
        // Problems that were found before the exception are lost with the unfinished Comparison.
        return {error.what()};
    }
}

}
