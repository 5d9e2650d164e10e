/*
 * Looks up the first word of the command line in a table and hands the words behind it to that
 * row's function, whose result becomes the exit code. Without a word, or with one that no row has,
 * it prints a usage text made from the same table, so a new row is enough to make a command both
 * callable and listed.
 */
#include <algorithm>
#include <cstdio>
#include <vector>

#include "app/Types.h"
#include "tools/inspect/Commands.h"

namespace {

using namespace Drovix::Inspect;

struct CommandRow {
    std::string_view Name;
    const char* Usage;
    const char* Meaning;
    int (*Run)(Arguments p_arguments);  ///< returns the exit code
};

constexpr CommandRow COMMANDS[] = {
    {"schedule", "schedule [--deep]", "the systems of a tick in their order; --deep: also inside features",
     PrintSchedule},
    {"catalogue", "catalogue [--free]", "every component with its number; --free: the next free numbers",
     PrintCatalogue},
    {"inputs", "inputs", "who may send which input, and how much of it", PrintInputs},
    {"sound", "sound [KEY [FILE.wav|FILE.png]]", "figures of all sounds or one, and how it sounds or looks",
     PrintSounds},
    {"events", "events", "the change events in the order in which listeners hear of them", PrintEvents},
    {"wire", "wire", "the members of every type that travels", PrintWire},
    {"encode", "encode CLASS JSON [--input|--snapshot]", "the bytes of a value", EncodeValue},
    {"decode", "decode CLASS HEX [--input|--snapshot]", "the value of these bytes", DecodeValue},
    {"calls", "calls", "the calls to the backend", PrintCalls},
    {"content", "content [FOLDER]", "what is missing, double or broken in the authored files", CheckContent},
    {"picture", "picture KEY FILE.png [NAME=VALUE ...]", "draws a model, object, scene or screen", DrawPicture},
    {"scene", "scene [SECONDS]", "runs a server and a client so long and prints their objects", PrintScene},
};

int PrintUsage() {
    std::puts("inspect: the program's tables.\n");
    // The longest usage has 38 characters; one with more than 40 would push its meaning out of the
    // column.
    for (const CommandRow& command : COMMANDS) std::printf("  inspect %-40s %s\n", command.Usage, command.Meaning);
    return 2;
}

}

int main(int p_count, char** p_arguments) {
    Drovix::TypesOfProgram();
    // The views point into the process's own arguments, which live until it ends.
    const std::vector<std::string_view> arguments(p_arguments + 1, p_arguments + p_count);
    if (arguments.empty()) return PrintUsage();
    const auto* command = std::ranges::find(COMMANDS, arguments[0], &CommandRow::Name);
    if (command == std::end(COMMANDS)) return PrintUsage();
    // For "encode CLASS JSON" the function gets {CLASS, JSON}; for a command that stands alone it
    // gets an empty span.
    return command->Run(std::span(arguments).subspan(1));
}
