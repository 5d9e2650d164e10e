#include "backend/auth/OAuthProviders.h"

#include "core/base/JDebug.h"
#include "core/device/KeyStore.h"

namespace Drovix::DB::Auth {

namespace {

class SignInWithAppleTokenProvider final : public IOAuthTokenProvider {
public:
    Api::EProvider ProviderType() const override { return Api::EProvider::Apple; }

    Engine::Routine SignIn(AsyncOperation<std::string> p_token) override {
        if (!m_token.empty()) co_return p_token.Complete(m_token);
        auto login = m_kit->QuickLogin();
        co_await login;
        if (login.HasFailed()) login = m_kit->LoginAskingForEmail();
        co_await login;
        if (login.HasFailed()) co_return p_token.Fail(0, "Error with Apple sign in: " + login.ErrorMessage());
        m_token = login.Result().IdentityToken;
        if (!login.Result().Email.empty()) m_storedAppleEmail.SetValue(login.Result().Email);
        p_token.Complete(m_token);
    }

private:
    const std::shared_ptr<IAppleSignIn> m_kit = SignInKits::Current->Apple;
    std::string m_token;
    KeyChainString m_storedAppleEmail{"SignInWithAppleTokenProvider.m_storedAppleEmail"};
};

class SignInWithGoogleTokenProvider final : public IOAuthTokenProvider {
public:
    Api::EProvider ProviderType() const override { return Api::EProvider::GooglePlay2; }

    Engine::Routine SignIn(AsyncOperation<std::string> p_token) override {
        JDebug::Log("Start sign in");
        auto authentication = m_kit->AuthenticateSilently();
        co_await authentication;
        if (authentication.HasFailed()) authentication = m_kit->AuthenticateInteractively();
        co_await authentication;
        if (authentication.HasFailed()) co_return p_token.Fail(0, "Status: " + authentication.ErrorMessage());
        const auto code = m_kit->RequestServerSideAccess();
        co_await code;
        if (code.HasFailed() || code.Result().empty()) co_return p_token.Fail(0, "Empty code");
        p_token.Complete(code.Result());
    }

private:
    const std::shared_ptr<IGooglePlayGames> m_kit = SignInKits::Current->Google;
};

}

Provided<SignInKits> SignInKits::Current;

std::unique_ptr<IOAuthTokenProvider> MakeAppleTokenProvider() {
    return SignInKits::Current->Apple ? std::make_unique<SignInWithAppleTokenProvider>() : nullptr;
}

std::unique_ptr<IOAuthTokenProvider> MakeGoogleTokenProvider() {
    return SignInKits::Current->Google ? std::make_unique<SignInWithGoogleTokenProvider>() : nullptr;
}

}
