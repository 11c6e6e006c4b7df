#pragma once

#include "photographer/photographer_watcher.h"
#include "platform/http_server/http_server.h"

#include <atomic>
#include <future>
#include <mutex>

// Lets a photographer's phone or camera program send photos over the venue's network and answers with the number that
// will stand on the print. Whoever asks needs the token that the operator has given to the photographer.
//
// Requests are answered in threads of their own, and photos go from the line to the disk there; this thread only says
// what becomes of them.
class PhotographerUploadApi : public QObject {
    Q_OBJECT

public:
    struct Services {
        PreferencesStore &preferences;
        EventService &events;
        const EventOfToday &today;
        TemplateService &templates;
        PhotographerIngest &ingest;
        JobNumbers &numbers;
        JobStore &jobs;
        PhotographerWatcher &watcher;
    };
    explicit PhotographerUploadApi(const Services &services);

    static constexpr const char *path = "/api/photographer/";

    // Reads the token, or makes the booth's one; nobody gets in before.
    QCoro::Task<QString> token();

    // For the program's end: who still waits for this thread gets no answer.
    void stop() { isStopped_ = true; }

    // From any thread. The second one is for requests that bring a photo; nothing: it won't be read.
    WebAnswer answer(const WebRequest &request);
    std::unique_ptr<WebUpload> receive(const WebRequest &request);

private:
    class Upload;
    using Work = std::function<QCoro::Task<WebAnswer>()>;

    bool hasToken(const WebRequest &request);
    bool isAllowed(const WebRequest &request);
    WebAnswer inBooth(const Work &work);
    QCoro::Task<> run(Work work, std::shared_ptr<std::promise<WebAnswer>> answer);
    QCoro::Task<> readToken();

    QCoro::Task<WebAnswer> configuration(QString eventId);
    QCoro::Task<WebAnswer> reserveNumber(WebRequest request);
    QCoro::Task<WebAnswer> accept(WebRequest request, QString photo);
    QString refusalOf(const PhotographerJob &job) const;

    const Services services_;
    async::Once making_;
    std::mutex mutex_; // guards the next two
    QByteArray token_;
    QString inbox_;
    std::atomic<bool> isStopped_ = false;
    std::atomic<int> uploads_ = 0;
};
