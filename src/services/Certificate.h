// The TLS certificate of the services, which its owner renews while they run.
#pragma once
#include <ctime>
#include <string>

namespace Drovix::Services {

/// The Unix time at which the certificate ends. Both files are PEM. Throws a std::runtime_error when nobody could
/// connect with them.
std::time_t EndOfCertificate(const std::string& p_certificate, const std::string& p_key);

/// Writes into the log, once a day, that the certificate ends soon or has ended, or that new files don't work.
class CertificateWatch {
public:
    CertificateWatch(std::string p_certificate, std::string p_key)
        : m_certificate(std::move(p_certificate)), m_key(std::move(p_key)) {}

    /// Call it now and then. Returns the problem; empty when all is well.
    std::string Look(std::time_t p_now);

private:
    std::string ProblemAt(std::time_t p_now) const;

    const std::string m_certificate, m_key;
    std::string m_lastProblem;
    std::time_t m_lastLine = 0;
};

}
