/*
 * Joins a certificate and its key into one file, but only after OpenSSL has accepted them
 * together. CopyIfNew does this for the constructor, where a failure is thrown, and for Renew,
 * where it becomes a message while the former copy stays in use. m_copied holds the last text that
 * passed, so Renew can ask for its end at any time.
 */
#include "services/Certificate.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <fstream>
#include <memory>
#include <stdexcept>

#include "engine/Log.h"
#include "services/Secrets.h"

namespace Drovix::Services {

static constexpr std::time_t ONE_DAY = 24 * 60 * 60;

std::time_t EndOfCertificate(const std::string& p_pem) {
    // Otherwise OpenSSL would ask for the password of a key on the terminal.
    const auto noPassword = [](char*, int, int, void*) { return 0; };
    // Both reads below share this BIO, and the second goes on where the first stopped. The
    // certificate must therefore come before the key in the text.
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new_mem_buf(p_pem.data(), static_cast<int>(p_pem.size())),
                                                         BIO_free);
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(
        PEM_read_bio_X509(text.get(), nullptr, noPassword, nullptr), X509_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        PEM_read_bio_PrivateKey(text.get(), nullptr, noPassword, nullptr), EVP_PKEY_free);
    const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
    // The order keeps null pointers out of the calls. With the certificate already set,
    // SSL_CTX_use_PrivateKey also refuses a key that doesn't belong to it.
    const bool isGood = certificate && key && SSL_CTX_use_certificate(context.get(), certificate.get()) == 1 &&
                        SSL_CTX_use_PrivateKey(context.get(), key.get()) == 1;
    // The reason must be fetched before the queue is cleared. Entries left in it could confuse
    // later OpenSSL calls on this thread.
    const char* const error = ERR_reason_error_string(ERR_peek_error());
    ERR_clear_error();
    if (!isGood)
        throw std::runtime_error(!certificate ? "there is no certificate"
                                 : !key       ? "there is no key"
                                 : error      ? error
                                              : "unusable");
    // The end is given in UTC, hence timegm and not mktime, which would apply the local time zone.
    std::tm end{};
    ASN1_TIME_to_tm(X509_get0_notAfter(certificate.get()), &end);
    return timegm(&end);
}

CertificateCopy::CertificateCopy(std::filesystem::path p_certificate, std::filesystem::path p_key,
                                 std::filesystem::path p_copy)
    : m_certificate(std::move(p_certificate)), m_key(std::move(p_key)), m_copy(std::move(p_copy)) {
    CopyIfNew();
}

void CertificateCopy::CopyIfNew() {
    std::string text;
    try {
        for (const std::filesystem::path& path : {m_certificate, m_key}) {
            std::ifstream file(path);
            // An empty path is skipped, so one file may hold both parts.
            if (!file && !path.empty()) throw std::runtime_error(path.string() + " can't be read");
            // The line break keeps the first line of the key separate when the certificate file
            // doesn't end with one.
            text += std::string(std::istreambuf_iterator(file), {}) + '\n';
        }
        if (text == m_copied) return;
        EndOfCertificate(text);
    } catch (const std::runtime_error& error) {
        throw std::runtime_error("A bad certificate or key (" + m_certificate.string() + ", " + m_key.string() +
                                 "): " + error.what());
    }
    // m_copied is set last: if writing throws, the next call sees a difference and tries again.
    WriteSecret(m_copy, text);
    m_copied = text;
}

std::string CertificateCopy::Renew(std::time_t p_now) {
    constexpr std::time_t WARNING_TIME = 14 * ONE_DAY;
    std::string problem;
    try {
        CopyIfNew();
    } catch (const std::runtime_error& error) {
        problem = std::string(error.what()) + ". Players still get the former one";
    }
    // This looks at the copy in use, not at the owner's files. For a certificate that has ended
    // the difference is negative, so it is reported too.
    if (const std::time_t end = EndOfCertificate(m_copied); end - p_now <= WARNING_TIME) {
        std::tm date{};
        gmtime_r(&end, &date);
        char day[32];
        std::strftime(day, sizeof day, "%Y-%m-%d", &date);
        problem += (problem.empty() ? "The certificate " : ". The certificate ") + m_certificate.string() +
                   (p_now < end ? " ends on " : " ended on ") + day +
                   ". Without a new one in its place, players can't connect. No restart is needed";
    }
    // A changed text is logged at once, the same one again after a day. The last problem is also
    // stored when it is empty, so one that returns counts as new.
    const bool isNew = problem != m_lastProblem || p_now - m_lastLine >= ONE_DAY;
    m_lastProblem = problem;
    if (!problem.empty() && isNew) {
        m_lastLine = p_now;
        Engine::WriteLog(Engine::ELogLevel::Warning, problem);
    }
    return problem;
}

}
