#include "net/sessions/NetworkSetup.h"

#include "core/assets/Config.h"
#include "data/net/NetworkConfig.h"
#include "engine/Clock.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputService.h"
#include "net/sessions/ClientFilters.h"
#include "net/sessions/UniqueClientIdGenerator.h"
#include "net/transport/UdpNetworkProvider.h"

namespace Drovix::Networking {

static std::shared_ptr<NetworkSetup> SetupOfProcess() {
    auto setup = std::make_shared<NetworkSetup>();
    setup->RolesOfProcess = CLIOptions::Target();
    setup->Address = CLIOptions::Address();
    setup->Port = CLIOptions::Port();
    setup->PortRelay = CLIOptions::PortRelay();
    setup->IsBot = CLIOptions::IsBot();
    setup->MakeProvider = [] {
        const auto* config = Configs::RuntimeConfigCollection::Get<NetworkConfigComponent>();
        return std::make_unique<Udp::UdpNetworkProvider>(
            CLIOptions::RelayHosts(), config ? config->MaxConnectionsPerAddress : Udp::AddressLimit::DEFAULT);
    };
    setup->Now = Engine::SecondsSinceStart;
    return setup;
}

void CreateInputService(Contexts& p_role) {
    InputServiceSettings settings;
    // A replay begins at the tick of a snapshot. That tick lies further back than the client runs ahead, because the
    // snapshot also needed time to arrive.
    if (const auto* config = Configs::RuntimeConfigCollection::Get<NetworkConfigComponent>())
        settings = {.PacketDuplication = config->PacketDuplication,
                    .Historic = static_cast<uint16_t>(2 * config->MaxPredictionAmount)};
    p_role.NetworkSetup = SetupOfProcess();
    p_role.NetworkPeerResolver = std::make_shared<NetworkPeerResolver>();
    p_role.ClientIdGenerator = std::make_shared<UniqueClientIdGenerator>();
    p_role.InputCommandInjector = std::make_shared<InputCommandInjector>(p_role);
    p_role.ClientFilters = std::make_shared<ClientFilters>(p_role.game);
    p_role.Inputs = std::make_shared<InputService>(settings, *p_role.NetworkPeerResolver, *p_role.InputCommandInjector);
    p_role.OnPostRenderExecution += {p_role.Inputs.get(), &InputService::Update};
}

}
