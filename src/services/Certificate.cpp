#include "services/Certificate.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <memory>
#include <stdexcept>

#include "engine/Log.h"

namespace Drovix::Services {

static constexpr std::time_t ONE_DAY = 24 * 60 * 60;

std::time_t EndOfCertificate(const std::string& p_certificate, const std::string& p_key) {
    const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
    if (!context) throw std::runtime_error("OpenSSL cannot start");
    // Otherwise OpenSSL would ask for the password of a key on the terminal.
    SSL_CTX_set_default_passwd_cb(context.get(), [](char*, int, int, void*) { return 0; });
    const bool isGood = SSL_CTX_use_certificate_chain_file(context.get(), p_certificate.c_str()) == 1 &&
                        SSL_CTX_use_PrivateKey_file(context.get(), p_key.c_str(), SSL_FILETYPE_PEM) == 1;
    if (!isGood) {
        const char* reason = ERR_reason_error_string(ERR_peek_error());
        ERR_clear_error();
        throw std::runtime_error("A bad certificate or key (" + p_certificate + ", " + p_key +
                                 "): " + (reason ? reason : "unreadable"));
    }
    std::tm end{};
    ASN1_TIME_to_tm(X509_get0_notAfter(SSL_CTX_get0_certificate(context.get())), &end);
    return timegm(&end);
}

std::string CertificateWatch::ProblemAt(std::time_t p_now) const {
    constexpr std::time_t WARNING_TIME = 14 * ONE_DAY;
    std::time_t end = 0;
    try {
        end = EndOfCertificate(m_certificate, m_key);
    } catch (const std::runtime_error& error) {
        return std::string("Players can't connect. ") + error.what();
    }
    if (end - p_now > WARNING_TIME) return "";
    std::tm date{};
    gmtime_r(&end, &date);
    char text[32];
    const std::string day(text, std::strftime(text, sizeof text, "%Y-%m-%d", &date));
    const std::string state = p_now < end ? " ends on " + day + ". After that, players can't connect."
                                          : " ended on " + day + ", so players can't connect.";
    return "The certificate " + m_certificate + state + " Put a new one in its place: no restart is needed";
}

std::string CertificateWatch::Look(std::time_t p_now) {
    const std::string problem = ProblemAt(p_now);
    const bool isNew = problem != m_lastProblem || p_now - m_lastLine >= ONE_DAY;
    m_lastProblem = problem;
    if (!problem.empty() && isNew) {
        m_lastLine = p_now;
        Engine::WriteLog(Engine::ELogLevel::Warning, problem);
    }
    return problem;
}

}
