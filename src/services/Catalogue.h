// The things that the services offer. content/services/ has a file for each member of Catalogue. docs/services.md says
// more.
#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Fields.h"

namespace Drovix::Services {

enum class ERarity : uint8_t { None, Common, Uncommon, Rare, Epic, Legendary };
VALUES(ERarity, None, Common, Uncommon, Rare, Epic, Legendary)

struct CardTemplate {
    std::string Id;  ///< key of the card's entity template
    std::string Category;
    std::string Name;
    ERarity Rarity = ERarity::Common;
    int32_t Price = 0;
};
FIELDS(CardTemplate, Id, Category, Name, Rarity, Price)

/// A possible result of a draw: this card, or if none is named, any card of this rarity.
struct Chance {
    std::string Card;
    ERarity Rarity = ERarity::None;
    int32_t Weight = 1;
};
FIELDS(Chance, Card, Rarity, Weight)

/// A draw gives one card.
using Draw = std::vector<Chance>;

struct Booster {
    std::string Id;  ///< key of the game's asset
    int32_t Price = 0;
    std::vector<Draw> Slots;
};
FIELDS(Booster, Id, Price, Slots)

struct DailyOffer {
    Draw Chances;
    bool IsFree = false;
};
FIELDS(DailyOffer, Chances, IsFree)

/// The place of an offer in its list is its bucket index.
struct Shelves {
    std::vector<DailyOffer> Daily;
    std::vector<std::string> Boosters;
};
FIELDS(Shelves, Daily, Boosters)

/// A step of the adventure pass. Its level is its place in the list, from 1. It has exactly one of the four rewards.
struct PassStep {
    int32_t Xp = 0;
    int32_t Money = 0;
    std::string Card;
    std::string Booster;
    std::string AvatarItem;
};
FIELDS(PassStep, Xp, Money, Card, Booster, AvatarItem)

struct AvatarItem {
    std::string Id;
    std::string DisplayName;
    int32_t BodyType = 0;
    int32_t BodyPart = 0;
    int32_t BodyPartMask = 0;
    bool NpcOnly = false;
    int32_t Cost = 0;  ///< the wardrobe sells it at this price. 0: everybody owns it
    int32_t Level = 0;
};
FIELDS(AvatarItem, Id, DisplayName, BodyType, BodyPart, BodyPartMask, NpcOnly, Cost, Level)

struct WornItem {
    std::string Item;
    int32_t Color = 0;
};
FIELDS(WornItem, Item, Color)

struct BodyShape {
    std::string Name;
    float Value = 0;
};
FIELDS(BodyShape, Name, Value)

/// A user that servers play. Nobody can sign in as such a user.
struct BotAccount {
    std::string Id;
    std::string Name;
    std::string Faction;
    int32_t SkinColor = 0;
    std::vector<WornItem> Wears;
    std::vector<BodyShape> Shapes;
};
FIELDS(BotAccount, Id, Name, Faction, SkinColor, Wears, Shapes)

struct BadWords {
    std::vector<std::string> Anywhere;
    std::vector<std::string> Alone;  ///< bad only as whole words, since harmless words contain them
};
FIELDS(BadWords, Anywhere, Alone)

struct Relay {
    std::string Address;  ///< for clients, like its port
    int32_t Port = 0;
};
FIELDS(Relay, Address, Port)

struct GameServer {
    std::string Name;     ///< its servername option
    std::string Address;  ///< the address for clients
    int32_t Port = 0;
    bool HostsSessions = true;
    std::vector<Relay> Relays;  ///< players are shared out among them and the server
};
FIELDS(GameServer, Name, Address, Port, HostsSessions, Relays)

/// "HH:MM" in UTC. When Close is before Open, the world is open over midnight.
struct OpenHours {
    std::string Open;
    std::string Close;
};
FIELDS(OpenHours, Open, Close)

struct WorldSettings {
    std::string Name;
    std::string Instance;
    std::string MinVersion;
    std::string CurrentVersion;
    std::vector<std::string> Factions;
    std::vector<GameServer> Servers;  ///< the first is the hub
    std::vector<OpenHours> Hours;     ///< none: always open
    int32_t MaxPlayersPerFaction = 10;
    int32_t MaxWaitSeconds = 10;      ///< after this time a session starts even if it isn't full
    int32_t RestSeconds = 2;          ///< between two sessions of a server, so that it sees the first one end
    int32_t LostServerSeconds = 120;  ///< a session ends when its server was silent for so long
};
FIELDS(WorldSettings, Name, Instance, MinVersion, CurrentVersion, Factions, Servers, Hours, MaxPlayersPerFaction,
       MaxWaitSeconds, RestSeconds, LostServerSeconds)

struct Catalogue {
    WorldSettings World;
    std::vector<CardTemplate> Cards;
    std::vector<Booster> Boosters;
    Shelves Shop;
    std::vector<PassStep> Pass;
    std::vector<AvatarItem> AvatarItems;
    std::vector<BotAccount> Bots;
    Services::BadWords BadWords;
};
FIELDS(Catalogue, World, Cards, Boosters, Shop, Pass, AvatarItems, Bots, BadWords)

/// Throws a std::runtime_error that names the file and the place in it.
Catalogue ReadCatalogue(const std::filesystem::path& p_folder);

/// The errors in a catalogue, one line each. The services don't start when there are any.
std::vector<std::string> ProblemsOf(const Catalogue& p_catalogue);

/// The minutes since midnight; -1 when the text is no "HH:MM".
int MinuteOfDay(std::string_view p_time);

/// Null when the list has no item with that id.
template <class T>
const T* FindById(const std::vector<T>& p_list, std::string_view p_id) {
    for (const T& item : p_list) {
        if (item.Id == p_id) return &item;
    }
    return nullptr;
}

}
