/*
 * Tests ToJson and FromJson with the types of Railway and a few of the engine. Writing is checked
 * against exact texts, reading by writing again or by looking at values, and errors by their
 * message, which starts with the path to the faulty place. Limits on numbers and nesting come
 * last.
 */
#include "core/types/Json.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/assets/Catalogues.h"
#include "core/base/ContentFolder.h"
#include "engine/Layers.h"
#include "engine/Provided.h"
#include "tests/core/types/Railway.h"

namespace Drovix {
namespace {

TEST(Json, HasAMemberForEachField) {
    // The members stand in the order of the fields, enum values are written as names, and the line
    // break is escaped as a code. OnWhistle gets no member.
    EXPECT_EQ(ToJson(Railway::FullTrain()),
              R"({"Id":300,"Label":"Ännchen \"2\"\u000a","Paint":"Any","Parts":"Head, Back",)"
              R"("Wheels":[{"Radius":1.5,"Turns":-1},{"Radius":0,"Turns":0}],"Weight":{"Min":-5,"Max":200},)"
              R"("Drive":{"Name":"diesel","Power":7},"Stops":[4,2],"Pictures":{"Red":"atlas[train]","Any":null},)"
              R"("Plan":[1,2],"Place":{"x":0.5,"y":0,"z":-3},"Smoke":{"keys":[{"time":0,"value":1,"inTangent":0,)"
              R"("outTangent":-1,"inWeight":0,"outWeight":0,"weightedMode":0,"tangentMode":0}],"length":1,)"
              R"("preWrapMode":1,"postWrapMode":2}})");
    EXPECT_EQ(ToJson(Railway::Train()),
              R"({"Id":0,"Label":null,"Paint":"None","Parts":"0","Wheels":[],"Weight":{"Min":0,"Max":0},"Drive":null,)"
              R"("Stops":[],"Pictures":{},"Plan":[],"Place":{"x":0,"y":0,"z":0},"Smoke":null})");
    EXPECT_EQ(ToJson(Color{0.5f, 0.25f, 1, 1}), R"({"x":0.5,"y":0.25,"z":1,"w":1})");
    EXPECT_EQ(ToJson(Drovix::Times::Duration{90}), R"({"Ticks":90})");
}

TEST(Json, ReadsBackWhatItWrote) {
    for (const Railway::Train& train : {Railway::FullTrain(), Railway::Train()}) {
        const std::string text = ToJson(train);
        EXPECT_EQ(ToJson(FromJson<Railway::Train>(text)), text);
    }
}

TEST(Json, KeepsWhatTheTextLacks) {
    EXPECT_EQ(ToJson(FromJson<Railway::Engine>(R"({"Power":3})")), R"({"Name":"steam","Power":3})");
}

TEST(Json, ReadsLayersByName) {
    // True sets three names for this test, and false loads those of the content folder. Replaced
    // is given false to go back to, so later tests find the usual names.
    const auto useNames = [](bool p_areOfTest) {
        if (p_areOfTest) return Engine::SetLayerNames({"Ground", "Air", "Water"});
        Assets::ContentCatalogsInitializer::LoadNames(ContentFolder());
    };
    const Replaced names(useNames, false, true);
    // Ground is layer 0 and Water is layer 2, so the mask is 1 + 4 = 5.
    EXPECT_EQ(FromJson<LayerMask>(R"(["Water", "Ground"])").Value, 5);
    EXPECT_EQ(FromJson<LayerMask>(R"({"Value": 3})").Value, 3);
    EXPECT_THROW(FromJson<LayerMask>(R"(["Fire"])"), JsonError);
}

TEST(Json, NamesThePlaceOfAnError) {
    const auto error = [](std::string_view p_text) {
        try {
            FromJson<Railway::Train>(p_text);
        } catch (const JsonError& problem) {
            return std::string(problem.what());
        }
        return std::string("none");
    };
    EXPECT_EQ(error(R"({"Wheels":[{},{"Radius":"big"}]})"),
              "Train.Wheels[1].Radius: is a JSON string, must be a number");
    EXPECT_EQ(error(R"({"Whels":[]})"), "Train.Whels: is unknown to Train");
    EXPECT_EQ(error(R"({"Id":-1})"), "Train.Id: -1 doesn't fit");
    // This is 2 to the power of 32, one more than the largest 32-bit Id.
    EXPECT_EQ(error(R"({"Id":4294967296})"), "Train.Id: 4294967296 doesn't fit");
    EXPECT_EQ(error(R"({"Id":1.5})"), "Train.Id: is a JSON number, must be a whole number");
    EXPECT_EQ(error(R"({"Paint":"Blue"})"), "Train.Paint: \"Blue\" is no value of EPaint");
    EXPECT_EQ(error(R"({"Pictures":{"Blue":null}})"), "Train.Pictures.Blue: is no key of this map");
    EXPECT_EQ(error(R"({"Place":null})"), "Train.Place: is null, must be an object");
    EXPECT_EQ(error(R"({"OnWhistle":1})"), "Train.OnWhistle: can't be read from a text");
    // The text breaks off before any member, so the path is the type alone.
    EXPECT_TRUE(error("{").starts_with("Train: ")) << error("{");
    EXPECT_EQ(FromJson<Railway::Wheel>(R"({"Colour":1,"Turns":2})", EUnknownMember::Skip).Turns, 2);
}

TEST(Json, RefusesToWriteWhatIsNoNumber) { EXPECT_THROW(ToJson(Vector2{NAN, 0}), JsonError); }

TEST(Json, RefusesDeepNestingWhereverItStands) {
    // So many levels could exhaust the stack of a reader that recurses without a limit. The Curve
    // is tried too, because there the nested list stands inside a member.
    const std::string deep = std::string(100000, '[') + std::string(100000, ']');
    EXPECT_THROW(FromJson<LayerMask>(deep), JsonError);
    EXPECT_THROW(FromJson<Curve>(R"({"keys":)" + deep + "}"), JsonError);
}

TEST(Json, ReadsBackTheExtremesThatItWrites) {
    using Limits = std::numeric_limits<float>;
    const Curve curve{{{Limits::lowest(), Limits::max(), -Limits::infinity(), Limits::infinity()},
                       {Limits::denorm_min(), Limits::min()}}};
    EXPECT_EQ(FromJson<Curve>(ToJson(curve)), curve);
    // The largest float is about 3.4028e38, so 3.5e38 must be refused instead of becoming
    // infinite.
    EXPECT_THROW(FromJson<Vector2>(R"({"x":3.5e38})"), JsonError);
}

}
}
