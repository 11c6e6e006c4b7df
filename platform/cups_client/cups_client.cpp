#include "platform/cups_client/cups_client.h"

#include <cups/cups.h>
#include <cups/ppd.h>
#include <unistd.h>

namespace {

constexpr int connectLimitMs = 3000;
constexpr double answerLimitSeconds = 15;

struct FreeAnswer {
    void operator()(ipp_t *answer) const { ippDelete(answer); }
};
using Answer = std::unique_ptr<ipp_t, FreeAnswer>;

// Whether the server has read the request and turned it down.
bool isRefusal(ipp_status_t status) {
    return (status >= 0x0400 && status < 0x0500 && status != IPP_STATUS_ERROR_TIMEOUT) ||
           status == IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS || status == IPP_STATUS_ERROR_OPERATION_NOT_SUPPORTED;
}

[[noreturn]] void fail(CupsError::Kind otherwise) {
    throw CupsError(isRefusal(cupsLastError()) ? CupsError::Refused : otherwise, cupsLastErrorString());
}

std::string queueUri(const std::string &queue) {
    char uri[1024];
    httpAssembleURIf(HTTP_URI_CODING_ALL, uri, sizeof uri, "ipp", nullptr, "localhost", 0, "/printers/%s",
                     queue.c_str());
    return uri;
}

ipp_t *newRequest(ipp_op_t operation, const char *uriName, const std::string &uri,
                  std::initializer_list<const char *> wanted) {
    ipp_t *request = ippNewRequest(operation);
    if (uriName) ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, uriName, nullptr, uri.c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddStrings(request, IPP_TAG_OPERATION, IPP_CONST_TAG(IPP_TAG_KEYWORD), "requested-attributes",
                  int(wanted.size()), nullptr, wanted.begin());
    return request;
}

// The server forgets the titles of ended jobs, and reads them again only for somebody who wants more than their states.
constexpr std::initializer_list<const char *> jobAttributes{
    "job-id", "job-name", "job-state", "time-at-creation", "job-printer-state-message", "job-printer-state-reasons"};

std::string textOf(ipp_attribute_t *attribute, int index = 0) {
    const char *text = ippGetString(attribute, index, nullptr);
    return text ? text : "";
}

std::vector<std::string> reasonsOf(ipp_attribute_t *attribute) {
    std::vector<std::string> reasons;
    for (int i = 0; i < ippGetCount(attribute); ++i)
        if (textOf(attribute, i) != "none") reasons.push_back(textOf(attribute, i));
    return reasons;
}

// The server answers with one group of attributes for each queue or job.
template <class Record>
std::vector<Record> readGroups(ipp_t *answer, ipp_tag_t group,
                               void (*read)(Record &, const std::string &name, ipp_attribute_t *value)) {
    std::vector<Record> records;
    bool inside = false;
    for (ipp_attribute_t *value = ippFirstAttribute(answer); value; value = ippNextAttribute(answer)) {
        if (ippGetGroupTag(value) != group || !ippGetName(value)) {
            inside = false;
            continue;
        }
        if (!inside) records.emplace_back();
        inside = true;
        read(records.back(), ippGetName(value), value);
    }
    return records;
}

void readQueue(CupsQueue &queue, const std::string &name, ipp_attribute_t *value) {
    if (name == "printer-name") queue.name = textOf(value);
    if (name == "printer-info") queue.description = textOf(value);
    if (name == "printer-location") queue.location = textOf(value);
    if (name == "device-uri") queue.uri = textOf(value);
    if (name == "printer-make-and-model") queue.model = textOf(value);
    if (name == "printer-state") queue.state = CupsQueue::State(ippGetInteger(value, 0));
    if (name == "printer-is-accepting-jobs") queue.accepting = ippGetBoolean(value, 0);
    if (name == "printer-state-reasons") queue.reasons = reasonsOf(value);
}

void readJob(CupsJob &job, const std::string &name, ipp_attribute_t *value) {
    if (name == "job-id") job.number = ippGetInteger(value, 0);
    if (name == "job-name") job.title = textOf(value);
    if (name == "job-state") job.state = CupsJob::State(ippGetInteger(value, 0));
    if (name == "time-at-creation") job.createdAt = ippGetInteger(value, 0);
    if (name == "job-printer-state-message") job.message = textOf(value);
    if (name == "job-printer-state-reasons") job.printerReasons = reasonsOf(value);
}

// The driver's description file is the only place that has the names of its papers and options, so the old calls stay
// in use until a successor offers them.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

struct ClosePpd {
    void operator()(ppd_file_t *ppd) const { ppdClose(ppd); }
};

CupsSetup readSetup(ppd_file_t *ppd) {
    CupsSetup setup;
    for (int i = 0; i < ppd->num_sizes; ++i)
        if (ppd->sizes[i].width > 0 && ppd->sizes[i].length > 0)
            setup.papers.push_back({ppd->sizes[i].name, ppd->sizes[i].width, ppd->sizes[i].length});
    for (ppd_option_t *option = ppdFirstOption(ppd); option; option = ppdNextOption(ppd)) {
        const ppd_choice_t *marked = ppdFindMarkedChoice(ppd, option->keyword);
        CupsSetup::Option offered{option->keyword, option->text, marked ? marked->choice : option->defchoice, {}};
        for (int i = 0; i < option->num_choices; ++i)
            offered.choices.push_back({option->choices[i].choice, option->choices[i].text});
        if (offered.name != "PageRegion") setup.options.push_back(std::move(offered));
    }
    return setup;
}

CupsSetup loadSetup(http_t *http, const std::string &queue) {
    time_t modified = 0;
    char file[1024] = "";
    if (cupsGetPPD3(http, queue.c_str(), &modified, file, sizeof file) != HTTP_STATUS_OK) fail(CupsError::Unreachable);
    const std::unique_ptr<ppd_file_t, ClosePpd> ppd(ppdOpenFile(file));
    ::unlink(file);
    if (!ppd) throw CupsError(CupsError::Refused, "the driver of " + queue + " cannot be read");
    ppdMarkDefaults(ppd.get());
    std::string orientation;
    if (cups_dest_t *own = cupsGetNamedDest(http, queue.c_str(), nullptr)) { // what the user has set for the queue
        cupsMarkOptions(ppd.get(), own->num_options, own->options);
        if (const char *value = cupsGetOption("orientation-requested", own->num_options, own->options))
            orientation = value;
        cupsFreeDests(1, own);
    }
    CupsSetup setup = readSetup(ppd.get());
    setup.landscape = orientation == "4" || orientation == "5";
    return setup;
}

#pragma GCC diagnostic pop

} // namespace

struct CupsClient::Connection {
    http_t *http =
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, connectLimitMs, nullptr);

    Connection() {
        if (!http) throw CupsError(CupsError::Unreachable, "the print server does not answer");
        httpSetTimeout(
            http, answerLimitSeconds, [](http_t *, void *) { return 0; }, nullptr);
    }
    ~Connection() { httpClose(http); }

    // Null if the server does not know the queue or job (any more).
    Answer ask(ipp_t *request) {
        Answer answer(cupsDoRequest(http, request, "/"));
        if (cupsLastError() == IPP_STATUS_ERROR_NOT_FOUND) return nullptr;
        if (!answer || cupsLastError() >= IPP_STATUS_REDIRECTION_OTHER_SITE) fail(CupsError::Unreachable);
        return answer;
    }
};

CupsClient::CupsClient() : connection_(std::make_unique<Connection>()) {}
CupsClient::CupsClient(CupsClient &&) noexcept = default;
CupsClient::~CupsClient() = default;

std::vector<CupsQueue> CupsClient::queues() {
    const Answer answer =
        connection_->ask(newRequest(IPP_OP_CUPS_GET_PRINTERS, nullptr, {},
                                    {"printer-name", "printer-info", "printer-location", "device-uri", "printer-state",
                                     "printer-state-reasons", "printer-is-accepting-jobs", "printer-make-and-model"}));
    return readGroups<CupsQueue>(answer.get(), IPP_TAG_PRINTER, readQueue); // a server without queues knows none
}

bool CupsClient::hasQueue(const std::string &queue) {
    ipp_t *request = newRequest(IPP_OP_GET_PRINTER_ATTRIBUTES, "printer-uri", queueUri(queue), {"printer-name"});
    return connection_->ask(request) != nullptr;
}

bool CupsClient::hasWork(const std::string &queue) {
    ipp_t *request = newRequest(IPP_OP_GET_JOBS, "printer-uri", queueUri(queue), {"job-id"});
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "which-jobs", nullptr, "not-completed");
    const Answer answer = connection_->ask(request);
    return !readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob).empty();
}

CupsSetup CupsClient::setup(const std::string &queue) { return loadSetup(connection_->http, queue); }

std::vector<CupsJob> CupsClient::jobsTitled(const std::string &queue, const std::string &title) {
    ipp_t *request = newRequest(IPP_OP_GET_JOBS, "printer-uri", queueUri(queue), jobAttributes);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "which-jobs", nullptr, "all");
    ippAddBoolean(request, IPP_TAG_OPERATION, "my-jobs", 1);
    const Answer answer = connection_->ask(request);
    std::vector<CupsJob> jobs = readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob);
    std::erase_if(jobs, [&](const CupsJob &job) { return job.title != title; });
    return jobs;
}

std::optional<CupsJob> CupsClient::job(int number) {
    const std::string uri = "ipp://localhost/jobs/" + std::to_string(number);
    const Answer answer = connection_->ask(newRequest(IPP_OP_GET_JOB_ATTRIBUTES, "job-uri", uri, jobAttributes));
    const auto jobs = readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob);
    return jobs.empty() ? std::nullopt : std::optional(jobs.front());
}

// Job and document go in one request: the server knows the whole job or none.
int CupsClient::print(const std::string &queue, const std::string &pdf, const std::string &title,
                      const std::map<std::string, std::string> &options) {
    ipp_t *request = ippNewRequest(IPP_OP_PRINT_JOB);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, queueUri(queue).c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "job-name", nullptr, title.c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_MIMETYPE, "document-format", nullptr, CUPS_FORMAT_PDF);
    cups_option_t *list = nullptr;
    int count = 0;
    for (const auto &[name, value] : options)
        count = cupsAddOption(name.c_str(), value.c_str(), count, &list);
    cupsEncodeOptions2(request, count, list, IPP_TAG_JOB);
    cupsFreeOptions(count, list);

    const std::string resource = "/printers/" + queue;
    const Answer answer(cupsDoFileRequest(connection_->http, request, resource.c_str(), pdf.c_str()));
    ipp_attribute_t *number = answer ? ippFindAttribute(answer.get(), "job-id", IPP_TAG_INTEGER) : nullptr;
    if (cupsLastError() >= IPP_STATUS_REDIRECTION_OTHER_SITE || !number) fail(CupsError::Uncertain);
    return ippGetInteger(number, 0);
}

void CupsClient::cancel(const std::string &queue, int number) {
    const ipp_status_t status = cupsCancelJob2(connection_->http, queue.c_str(), number, 0);
    if (status >= IPP_STATUS_REDIRECTION_OTHER_SITE && status != IPP_STATUS_ERROR_NOT_POSSIBLE)
        fail(CupsError::Unreachable);
}
