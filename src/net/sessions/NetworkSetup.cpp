/*
 * Fills a role's setup from the start options, with UDP as its transport and the engine's clock as
 * its time.
 */
#include "net/sessions/NetworkSetup.h"

#include "core/assets/Config.h"
#include "data/net/NetworkConfig.h"
#include "engine/Clock.h"
#include "net/transport/UdpNetworkProvider.h"

namespace Drovix::Networking {

NetworkSetup::NetworkSetup()
    : RolesOfProcess(CLIOptions::Target()),
      Address(CLIOptions::Address()),
      Port(CLIOptions::Port()),
      PortRelay(CLIOptions::PortRelay()),
      IsBot(CLIOptions::IsBot()),
      MakeProvider([] {
          // The config is read when a provider is made, not when the setup is; without one, the
          // default limit per address applies.
          const auto* config = Configs::RuntimeConfigCollection::Get<NetworkConfigComponent>();
          return std::make_unique<Udp::UdpNetworkProvider>(
              CLIOptions::RelayHosts(), config ? config->MaxConnectionsPerAddress : Udp::AddressLimit::DEFAULT);
      }),
      Now(Engine::SecondsSinceStart) {}

}
