// Helpers for the tests of the rules of combat.
#pragma once
#include "data/combat/Blocking.h"
#include "data/combat/Revive.h"
#include "tests/TestFight.h"

namespace Drovix::Combat {

using namespace Damages;
using namespace Holdables;
using namespace Holdables::Inputs;
using namespace Weapon;
using Backend::UserAPI::V1::User;

/// A fight after which the log holds no error.
class CleanFight : public TestFight {
public:
    using TestFight::TestFight;
    ~CleanFight() { EXPECT_EQ(Match.Errors(), ""); }

    /// Creates the command on the server, as a bot does. Its handler runs it in its next turn.
    template <class T>
    void Command(int p_player, T p_value = {}) {
        CreateCommand<T>(Match.Server(), std::move(p_value), IdOf(OnServer(p_player)));
    }
    /// Changes a field of the server's record of the user.
    void ChangeUser(int p_player, std::string User::*p_field, const std::string& p_value) {
        User record = *DB::UserDBUtil::Find(Match.Server().dB, NameOf(p_player));
        record.*p_field = p_value;
        DB::Upsert(Match.Server().dB, record);
    }
    /// Runs so many ticks, and counts those before which the player has that component in a role.
    template <class T>
    int TicksWith(Contexts& p_role, int p_player, int p_ticks) {
        int count = 0;
        for (int tick = 0; tick < p_ticks; ++tick, Match.RunTicks(1)) count += Find(p_role, p_player)->Has<T>();
        return count;
    }
    template <class T>
    static size_t CountOf(Contexts& p_role) {
        return p_role.game.GetGroup(AllOf<T>()).size();
    }
};

}
