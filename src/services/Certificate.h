// The TLS certificate of the services, which its owner renews while they run.
#pragma once
#include <ctime>
#include <filesystem>
#include <string>

namespace Drovix::Services {

/// The Unix time at which a certificate ends. The text has it and its key, both as PEM. Throws a std::runtime_error
/// when nobody could connect with them.
std::time_t EndOfCertificate(const std::string& p_pem);

/// Copies the owner's certificate and key into one file for gRPC, which ends this process when it reads an empty one.
class CertificateCopy {
public:
    /// Throws a std::runtime_error when nobody could connect with them.
    CertificateCopy(std::filesystem::path p_certificate, std::filesystem::path p_key, std::filesystem::path p_copy);

    /// Call it every few seconds. It copies new files if they work. Returns what the owner must do, and writes that
    /// into the log once a day; empty when all is well.
    std::string Renew(std::time_t p_now);

private:
    void CopyIfNew();

    const std::filesystem::path m_certificate, m_key, m_copy;
    std::string m_copied;
    std::string m_lastProblem;
    std::time_t m_lastLine = 0;
};

}
