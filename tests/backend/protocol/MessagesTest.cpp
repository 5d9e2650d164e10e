/*
 * Guards the wire format: each case is written as text, turned into bytes by Encode and compared
 * with fixed digits. Types are looked up by name in the generated pool, so the test needs none of
 * their headers.
 */
#include <google/protobuf/descriptor.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/text_format.h>
#include <gtest/gtest.h>

namespace {

using namespace google::protobuf;

/// The bytes of the message, as hexadecimal digits.
std::string Encode(const std::string& p_type, const std::string& p_content) {
    const Descriptor* type = DescriptorPool::generated_pool()->FindMessageTypeByName(p_type);
    // The failures are returned as words, which can never equal a row of hexadecimal digits and
    // show up in the message of the failed case.
    if (!type) return "no such message";
    // New() hands over ownership, so the message goes into a unique_ptr at once.
    const std::unique_ptr<Message> message(MessageFactory::generated_factory()->GetPrototype(type)->New());
    if (!TextFormat::ParseFromString(p_content, message.get())) return "not its fields";
    std::string result;
    // Unsigned, since a negative char would give a negative index. The byte 26 becomes 26 >> 4 = 1
    // and 26 & 15 = 10, hence "1a".
    for (const unsigned char byte : message->SerializeAsString()) {
        constexpr const char* DIGITS = "0123456789abcdef";
        result += {DIGITS[byte >> 4], DIGITS[byte & 15]};
    }
    return result;
}

// The backend knows fields by number only. These are the messages whose numbers invite a correction.
TEST(Messages, KeepTheirOddNumbers) {
    const struct {
        const char* Type;
        const char* Content;
        const char* Bytes;
    } cases[] = {
        {"avatar.Avatar", "customizations { color: 1 } body_type: 2 skin_color: 3 deformations {}",
         "1a02100120022803"
         "3200"},
        {"avatar.Asset", "display_index: 1 body_type: 2 cost: -1 level: 3", "2001280248ffffffffffffffffff015803"},
        {"shop.v1.ShelfBucket", "bucket_index: 1 price: 2 already_bought: true", "080120022801"},
        {"world.v1.WorldOpenHours", "open_hours { Open: 'a' Close: 'b' }", "22060a0161120162"},
        {"progression.OpenHours", "open_hours { Open: 'a' Close: 'b' }", "22060a0161120162"},
        {"progression.v3.Reward", "card {}", "0a00"},
        {"progression.v3.ClaimedReward", "rewarded_card {}", "1a00"},
        {"auth.v1.OAuthCredentials", "provider: APPLE", ""},
        {"auth.v1.OAuthCredentials", "provider: GOOGLEPLAY2", "0805"},
        {"infra.RoutingResponse", "Address: 'a' Port: 1", "0a01611001"},
    };
    for (const auto& [type, content, bytes] : cases) EXPECT_EQ(Encode(type, content), bytes) << type;
}

}
