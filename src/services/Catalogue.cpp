/*
 * Loads the catalogue from JSON and checks it in two stages. ReadCatalogue looks at the shape: it
 * walks the described fields and throws at the first wrong type or unknown name. ProblemsOf looks
 * at the meaning, such as references between lists, and gathers its findings instead of stopping,
 * so that one run shows them together. It needs a catalogue that was read completely.
 */
#include "services/Catalogue.h"

#include <algorithm>
#include <fstream>
#include <nlohmann/json.hpp>
#include <set>
#include <stdexcept>

namespace Drovix::Services {
namespace {

using Json = nlohmann::json;

void Expect(bool p_isSo, const std::string& p_place, const std::string& p_what) {
    if (!p_isSo) throw std::runtime_error(p_place + ": expected " + p_what);
}

// Picks the branch by the type of p_value at compile time and calls itself for fields and list
// items. The place grows on the way down, so an error can point to
// "Boosters[0].Slots[1][0].Weight". A field that the JSON leaves out keeps the default of its
// struct.
template <class T>
void Read(const Json& p_json, const std::string& p_place, T& p_value) {
    if constexpr (std::is_same_v<T, std::string>) {
        Expect(p_json.is_string(), p_place, "a text");
        p_value = p_json.get<std::string>();
    } else if constexpr (std::is_same_v<T, bool>) {
        Expect(p_json.is_boolean(), p_place, "true or false");
        p_value = p_json.get<bool>();
    } else if constexpr (std::is_same_v<T, int32_t>) {
        // The sign and size are checked before the value is narrowed: -1 and 1.5 fail the first
        // test, and 2147483648 fails the second instead of wrapping around.
        Expect(p_json.is_number_unsigned() && p_json.get<uint64_t>() <= INT32_MAX, p_place, "a whole number from 0");
        p_value = p_json.get<int32_t>();
    } else if constexpr (std::is_same_v<T, float>) {
        Expect(p_json.is_number(), p_place, "a number");
        p_value = p_json.get<float>();
    } else if constexpr (std::is_same_v<T, ERarity>) {
        // The type is tested first, because get would otherwise throw an error of the JSON library
        // that doesn't name the place.
        Expect(p_json.is_string() && FindValue(p_json.get<std::string>(), p_value), p_place, "a rarity");
    } else if constexpr (Described<T>) {
        Expect(p_json.is_object(), p_place, "an object");
        // Known fields are struck from this copy, and what remains at the end is a misspelt or
        // outdated name. The values themselves are read from p_json, which stays whole.
        Json unknown = p_json;
        ForEachField(p_value, [&](const char* p_name, auto& p_field) {
            if (unknown.erase(p_name) > 0) Read(p_json[p_name], p_place + "." + p_name, p_field);
        });
        if (!unknown.empty()) throw std::runtime_error(p_place + ": there is no field " + unknown.begin().key());
    } else {
        Expect(p_json.is_array(), p_place, "a list");
        for (const Json& item : p_json) {
            // The size before emplace_back is the index of the new item, so the first one is
            // called [0].
            const std::string place = p_place + "[" + std::to_string(p_value.size()) + "]";
            Read(item, place, p_value.emplace_back());
        }
    }
}

// Does its whole work in the constructor, after which Problems holds the result. A failed check
// doesn't stop the later ones, so they must cope with data that has already been found bad. The
// catalogue is kept by reference and must outlive the checker.
class Checker {
public:
    explicit Checker(const Catalogue& p_catalogue) : m_catalogue(p_catalogue) {
        CheckWorld(p_catalogue.World);
        CheckUnique("Cards", p_catalogue.Cards, &CardTemplate::Id);
        CheckUnique("Boosters", p_catalogue.Boosters, &Booster::Id);
        CheckUnique("AvatarItems", p_catalogue.AvatarItems, &AvatarItem::Id);
        CheckUnique("Bots", p_catalogue.Bots, &BotAccount::Id);
        for (const Booster& booster : p_catalogue.Boosters) {
            Need(!booster.Slots.empty(), "Boosters", booster.Id + " has no slots");
            for (const Draw& slot : booster.Slots) CheckDraw("Boosters", slot);
        }
        CheckShop(p_catalogue.Shop);
        CheckPass();
        for (const BotAccount& bot : p_catalogue.Bots) {
            Need(std::ranges::count(p_catalogue.World.Factions, bot.Faction) > 0, "Bots",
                 bot.Id + " is of no faction of the world");
            for (const WornItem& worn : bot.Wears) Known("Bots", p_catalogue.AvatarItems, worn.Item);
        }
        Need(std::ranges::count(p_catalogue.BadWords.Anywhere, "") == 0, "BadWords",
             "a word in Anywhere is empty: it would be a part of every name");
    }

    std::vector<std::string> Problems;

private:
    void Need(bool p_isSo, const std::string& p_file, const std::string& p_problem) {
        if (!p_isSo) Problems.push_back("services/" + p_file + ".json: " + p_problem);
    }

    // Null when the id is missing, after the problem has been noted. Callers that use the result
    // must test it.
    template <class T>
    const T* Known(const std::string& p_file, const std::vector<T>& p_list, const std::string& p_id) {
        const T* found = FindById(p_list, p_id);
        Need(found, p_file, "the services have no \"" + p_id + "\"");
        return found;
    }

    // The key is passed as a pointer to a member, because servers are told apart by Name and the
    // other lists by Id.
    template <class T>
    void CheckUnique(const std::string& p_file, const std::vector<T>& p_list, std::string T::*p_key) {
        std::set<std::string> seen;
        for (const T& item : p_list) {
            const std::string& key = item.*p_key;
            // An empty key is never inserted, so it is reported each time. A key that is there
            // three times is reported twice.
            Need(!key.empty() && seen.insert(key).second, p_file, "\"" + key + "\" is empty or there twice");
        }
    }

    void CheckPlace(const auto& p_server, const std::string& p_name) {
        Need(!p_server.Address.empty() && p_server.Port > 0 && p_server.Port <= UINT16_MAX, "World",
             p_name + " needs an address and a port from 1 to 65535");
    }

    void CheckWorld(const WorldSettings& p_world) {
        Need(!p_world.Factions.empty(), "World", "there is no faction");
        Need(!p_world.Servers.empty(), "World", "there is no server");
        Need(p_world.MaxPlayersPerFaction > 0, "World", "MaxPlayersPerFaction is 0: nobody could play");
        CheckUnique("World", p_world.Servers, &GameServer::Name);
        for (const GameServer& server : p_world.Servers) {
            CheckPlace(server, server.Name);
            for (const Relay& relay : server.Relays) CheckPlace(relay, "a relay of " + server.Name);
        }
        // A Close before Open is allowed, since such hours run over midnight: 22:00 to 02:00
        // passes. Equal times are refused, because they don't tell whether the world is open all
        // day or not at all.
        for (const OpenHours& hours : p_world.Hours) {
            Need(MinuteOfDay(hours.Open) >= 0 && MinuteOfDay(hours.Close) >= 0 && hours.Open != hours.Close, "World",
                 hours.Open + " to " + hours.Close + " is not from one HH:MM to another");
        }
    }

    void CheckDraw(const std::string& p_file, const Draw& p_draw) {
        Need(!p_draw.empty(), p_file, "a draw has no chances");
        for (const Chance& chance : p_draw) {
            Need(chance.Weight > 0, p_file, "a weight is 0");
            // A named card makes the rarity irrelevant. Without one, some card must have the
            // rarity, or the draw would have nothing to give. A chance with neither keeps the
            // rarity None and has to pass the same test.
            if (!chance.Card.empty()) {
                Known(p_file, m_catalogue.Cards, chance.Card);
            } else {
                Need(std::ranges::count(m_catalogue.Cards, chance.Rarity, &CardTemplate::Rarity) > 0, p_file,
                     "no card has the rarity " + std::string(NameOf(chance.Rarity)));
            }
        }
    }

    void CheckShop(const Shelves& p_shop) {
        for (const DailyOffer& offer : p_shop.Daily) CheckDraw("Shop", offer.Chances);
        for (const std::string& id : p_shop.Boosters) {
            const Booster* booster = Known("Shop", m_catalogue.Boosters, id);
            // An unknown booster was already reported by Known, so it is let through here and its
            // price isn't touched.
            Need(!booster || booster->Price > 0, "Shop", id + " is free, and can be bought again and again");
        }
    }

    void CheckPass() {
        // Starts below zero so that the first step may need 0 experience.
        int32_t before = -1;
        for (const PassStep& step : m_catalogue.Pass) {
            const std::string name = "the step at " + std::to_string(step.Xp);
            Need(step.Xp > before, "Pass", name + " needs no more experience than the one before");
            // Set even after a failure, so each step is compared with its direct neighbour: with
            // 0, 100, 50, 60 only the 50 is reported.
            before = step.Xp;
            // Each comparison counts as 0 or 1. A step with Money 50 and a card gives 2 and is
            // refused, as is an empty step with 0.
            const int rewards =
                (step.Money > 0) + !step.Card.empty() + !step.Booster.empty() + !step.AvatarItem.empty();
            Need(rewards == 1, "Pass", name + " must have exactly one reward");
            if (!step.Card.empty()) Known("Pass", m_catalogue.Cards, step.Card);
            if (!step.Booster.empty()) Known("Pass", m_catalogue.Boosters, step.Booster);
            if (!step.AvatarItem.empty()) Known("Pass", m_catalogue.AvatarItems, step.AvatarItem);
        }
    }

    const Catalogue& m_catalogue;
};

Json ReadFile(const std::string& p_path) {
    std::ifstream file(p_path);
    if (!file) throw std::runtime_error(p_path + ": cannot be read");
    // Errors of the JSON library aren't runtime errors, so they are turned into one here, which
    // keeps the promise of ReadCatalogue and adds the path.
    try {
        return Json::parse(file);
    } catch (const Json::exception& error) {
        throw std::runtime_error(p_path + ": " + error.what());
    }
}

}

Catalogue ReadCatalogue(const std::filesystem::path& p_folder) {
    Catalogue catalogue;
    // The name of the member is also the name of the file: World is read from World.json. Renaming
    // a member therefore means renaming its file, and a new member needs a file, since a missing
    // one throws.
    ForEachField(catalogue, [&](const char* p_name, auto& p_field) {
        const std::string path = (p_folder / p_name).string() + ".json";
        Read(ReadFile(path), path + ": " + p_name, p_field);
    });
    return catalogue;
}

std::vector<std::string> ProblemsOf(const Catalogue& p_catalogue) { return Checker(p_catalogue).Problems; }

int MinuteOfDay(std::string_view p_time) {
    // Gives 99 for anything but two digits, which is beyond both limits below. Without the test,
    // stoi would throw on letters and accept "+5".
    const auto number = [&](size_t p_at) {
        const auto isDigit = [](char p_char) { return p_char >= '0' && p_char <= '9'; };
        return std::ranges::all_of(p_time.substr(p_at, 2), isDigit) ? std::stoi(std::string(p_time, p_at, 2)) : 99;
    };
    // The length must be tested first, because substr throws when it starts behind the end of a
    // short text. "23:59" passes and gives 23 * 60 + 59 = 1439.
    if (p_time.size() != 5 || p_time[2] != ':' || number(0) > 23 || number(3) > 59) return -1;
    return number(0) * 60 + number(3);
}

}
