/*
 * Sends HTTP requests with libcurl without blocking the main thread. SendAsync starts the
 * coroutine Send, which makes one Transfer per attempt and asks it once per frame whether it is
 * over. libcurl hands the received bytes to the Transfer, which collects them until Send takes the
 * text or drops them for another attempt. The caller learns only the last result, through the
 * operation that SendAsync returned.
 */
#include "core/device/Http.h"

#include <curl/curl.h>

#include <memory>
#include <new>

#include "core/base/Format.h"

namespace Drovix::Http {

/// One attempt. Each call to it moves the transfer on as far as that works without waiting.
class Transfer {
public:
    explicit Transfer(const RequestHelper& p_request) {
        for (const auto& [name, value] : p_request.Headers) AddHeader(name + ": " + value);
        // Comes before the header list is handed over, as it may add the Content-Type line.
        // Without a method there is no body, and libcurl sends a GET.
        if (!p_request.Method.empty()) SetBody(p_request);
        curl_easy_setopt(m_request.get(), CURLOPT_URL, p_request.Uri.c_str());
        // libcurl doesn't copy this list, so m_headers must stay unchanged and alive until the
        // transfer ends.
        curl_easy_setopt(m_request.get(), CURLOPT_HTTPHEADER, m_headers.get());
        curl_easy_setopt(m_request.get(), CURLOPT_TIMEOUT_MS, long{p_request.Timeout});
        curl_easy_setopt(m_request.get(), CURLOPT_FOLLOWLOCATION, 1L);
        curl_easy_setopt(m_request.get(), CURLOPT_PROTOCOLS_STR, "https,http");  // no file:// addresses
        curl_easy_setopt(m_request.get(), CURLOPT_REDIR_PROTOCOLS_STR, "https,http");
        curl_easy_setopt(m_request.get(), CURLOPT_ACCEPT_ENCODING, "");  // whatever the library can unpack
        // Keeps libcurl from using signals for its timeouts, which would concern the whole
        // process.
        curl_easy_setopt(m_request.get(), CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(m_request.get(), CURLOPT_QUICK_EXIT, 1L);  // don't wait for silent name servers
        curl_easy_setopt(m_request.get(), CURLOPT_WRITEFUNCTION, &Receive);
        curl_easy_setopt(m_request.get(), CURLOPT_WRITEDATA, this);
        curl_easy_setopt(m_request.get(), CURLOPT_MAXREDIRS, long{p_request.RedirectLimit});
        curl_easy_setopt(m_request.get(), CURLOPT_NOPROXY, "127.0.0.1,localhost");
        curl_multi_add_handle(m_loop.get(), m_request.get());
    }
    // The request leaves the loop before the members are destroyed, while the headers, the form
    // and the body that it points to still exist.
    ~Transfer() { curl_multi_remove_handle(m_loop.get(), m_request.get()); }
    // libcurl holds the address of this object for Receive, so it must not be copied or moved.
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    bool IsOver() {
        int running = 0;
        // An error of the loop itself also ends the attempt. m_succeeded is then still false, so
        // Status gives 0.
        if (curl_multi_perform(m_loop.get(), &running) != CURLM_OK) return true;
        int left = 0;
        while (const CURLMsg* message = curl_multi_info_read(m_loop.get(), &left))
            m_succeeded = message->msg == CURLMSG_DONE && message->data.result == CURLE_OK;
        return running == 0;
    }

    /// The status of the answer; 0 when no complete answer came.
    int32_t Status() const {
        long status = 0;
        if (m_succeeded) curl_easy_getinfo(m_request.get(), CURLINFO_RESPONSE_CODE, &status);
        return static_cast<int32_t>(status);
    }

    // Moves the body out, so call it once, after the transfer is over. A UTF-8 byte order mark at
    // the start is removed, as many parsers stumble over it.
    std::string TakeText() {
        constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";
        if (m_body.starts_with(BYTE_ORDER_MARK)) m_body.erase(0, BYTE_ORDER_MARK.size());
        return std::move(m_body);
    }

private:
    // 64 MiB, counted after unpacking, so that a small packed answer can't fill the memory. A body
    // of exactly this size still passes.
    static constexpr size_t MAX_BODY_BYTES = 64 << 20;

    static size_t Receive(const char* p_data, size_t, size_t p_size, void* p_transfer) {
        std::string& body = static_cast<Transfer*>(p_transfer)->m_body;
        if (body.size() + p_size > MAX_BODY_BYTES) return 0;  // ends the transfer as failed
        body.append(p_data, p_size);
        return p_size;
    }

    // The first that isn't empty is sent: Body, then SimpleForm, then FormSections. If all are
    // empty, the request goes out with an empty body.
    void SetBody(const RequestHelper& p_request) {
        curl_easy_setopt(m_request.get(), CURLOPT_CUSTOMREQUEST, p_request.Method.c_str());
        std::string body = p_request.Body;
        if (body.empty() && !p_request.SimpleForm.empty()) {
            // The map sorts the fields by name: b = "2" and a = "1 2" become "a=1%202&b=2".
            // Without a header of the caller, libcurl names the form type itself.
            for (const auto& [name, value] : p_request.SimpleForm)
                body += (body.empty() ? "" : "&") + PercentEncode(name) + "=" + PercentEncode(value);
        } else if (body.empty() && !p_request.FormSections.empty()) {
            return SetSections(p_request.FormSections);
        } else if (!p_request.Headers.contains("Content-Type")) {
            // A header name with nothing after the colon tells libcurl to leave out the form type
            // that it would add to an empty body.
            AddHeader(body.empty() ? "Content-Type:" : "Content-Type: application/json");
        }
        // The size must be set before the copy is made: otherwise libcurl would measure the body
        // up to its first zero byte.
        curl_easy_setopt(m_request.get(), CURLOPT_POSTFIELDSIZE, static_cast<long>(body.size()));
        curl_easy_setopt(m_request.get(), CURLOPT_COPYPOSTFIELDS, body.data());
    }

    void SetSections(const std::vector<FormSection>& p_sections) {
        m_form.reset(curl_mime_init(m_request.get()));
        for (const FormSection& section : p_sections) {
            curl_mimepart* part = curl_mime_addpart(m_form.get());
            curl_mime_name(part, section.Name.c_str());
            curl_mime_data(part, section.Data.data(), section.Data.size());
            if (!section.FileName.empty()) curl_mime_filename(part, section.FileName.c_str());
            if (!section.ContentType.empty()) curl_mime_type(part, section.ContentType.c_str());
        }
        // libcurl writes the multipart Content-Type with its boundary itself. The form isn't
        // copied, so m_form keeps it.
        curl_easy_setopt(m_request.get(), CURLOPT_MIMEPOST, m_form.get());
    }

    void AddHeader(const std::string& p_line) {
        curl_slist* extended = curl_slist_append(m_headers.get(), p_line.c_str());
        // On failure the old list is untouched and m_headers still owns it.
        if (!extended) throw std::bad_alloc();
        (void)m_headers.release();
        // The extended list contains the old one, which is why that was released first: reset
        // would otherwise free lines still in use.
        m_headers.reset(extended);
    }

    template <auto TFree>
    using Free = std::integral_constant<decltype(TFree), TFree>;
    std::unique_ptr<curl_mime, Free<&curl_mime_free>> m_form;
    std::unique_ptr<CURLM, Free<&curl_multi_cleanup>> m_loop{curl_multi_init()};
    std::unique_ptr<CURL, Free<&curl_easy_cleanup>> m_request{curl_easy_init()};
    std::unique_ptr<curl_slist, Free<&curl_slist_free_all>> m_headers;
    std::string m_body;
    bool m_succeeded = false;
};

// The parameters are taken by value, so that they live in the coroutine while it waits. The copy
// shares the Aborted flag with the caller's request, so Abort still reaches it.
static Engine::Routine Send(RequestHelper p_request, AsyncOperation<std::string> p_operation) {
    for (int32_t attempt = 0;; ++attempt) {
        Transfer transfer(p_request);
        while (!*p_request.Aborted && !transfer.IsOver()) co_await Engine::NextFrame();
        const int32_t status = transfer.Status();
        // A status from 300 on counts as a failed attempt and is tried again like a lost
        // connection.
        if (status > 0 && status < 300) {
            p_operation.Complete(transfer.TakeText());
            co_return;
        }
        // attempt counts from 0: with Retries = 2 the attempts 0, 1 and 2 run, and the third
        // failure is reported. An abort during the delay is noticed in the next round, before any
        // data moves, and ends as 500.
        if (*p_request.Aborted || attempt >= p_request.Retries) {
            if (status > 0)
                p_operation.Fail(status, transfer.TakeText());
            else
                p_operation.Fail(500, "Error InternalServerError");
            co_return;
        }
        co_await Engine::Seconds(p_request.RetrySecondsDelay);
    }
}

AsyncOperation<std::string> HttpClient::SendAsync(RequestHelper p_request) {
    AsyncOperation<std::string> operation;
    Engine::LetRun(Send(std::move(p_request), operation));
    return operation;
}

std::string PercentEncode(std::string_view p_text) {
    constexpr std::string_view PLAIN = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    std::string result;
    // Works byte by byte, so a letter outside ASCII becomes several escapes: "é" in UTF-8 gives
    // "%C3%A9". The cast keeps such bytes from being negative numbers.
    for (char letter : p_text)
        result += PLAIN.find(letter) != PLAIN.npos ? std::string(1, letter)
                                                   : Format("%%%02X", static_cast<unsigned char>(letter));
    return result;
}

}
