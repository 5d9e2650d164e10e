// JSON as any type of the game: content, settings, backups and the state that servers share.
#include "app/Types.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "replication/json/BackupJson.h"

using namespace Drovix;

static void Read(const TypeRecord& p_type, std::string_view p_text) {
    try {
        (void)p_type.ToJson(p_type.FromJson(p_text));
    } catch (const JsonError&) {
    }
}

/// The first byte chooses the type. The rest is read as it stands, and spoils a text that would be right.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    if (p_size < 3) return 0;
    static const auto& types = TypesOfProgram().All();
    const std::string_view input(reinterpret_cast<const char*>(p_data), p_size);
    const TypeRecord& type = *std::next(types.begin(), (p_data[0] * 256 + p_data[1]) % types.size());
    Read(type, input.substr(2));

    std::string text = type.ToJson(type.New());
    const std::string entity = R"({"Entities":[{"Id":7,")" + std::string(type.Name) + "\":" + text + "}]}";
    for (std::string spoiled : {text, entity}) {
        for (size_t i = 2; i + 1 < p_size && i < 8; i += 2) {
            const size_t at = p_data[i] * spoiled.size() / 256;
            p_data[i + 1] % 3 ? (void)(spoiled[at] = "{}[]\",:0-e9.nt\\"[p_data[i + 1] % 15])
                              : (void)spoiled.insert(at, input.substr(i));
        }
        Read(type, spoiled);
        try {
            (void)Serialization::Json::SerializableContextFormatter::Deserialize(spoiled);
        } catch (const JsonError&) {
        }
    }
    return 0;
}
