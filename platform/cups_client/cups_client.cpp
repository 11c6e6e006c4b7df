/*
 * Talks to the CUPS server over one connection, which lives as long as the client. Most questions
 * take the same path: newRequest builds the request, ask sends it and sorts out failures, and
 * readGroups makes queues or jobs of the answer. Papers and options come from the driver's PPD
 * instead: it is loaded, marked with defaults, the user's settings and the caller's choices in
 * this order, and then read back. Failures are thrown as CupsError, whose kind tells a refusal
 * from a server out of reach and from a print job whose fate is unknown.
 */
#include "platform/cups_client/cups_client.h"

#include <algorithm>
#include <cmath>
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
    // IPP keeps 0x0400 to 0x04FF for requests that the server won't carry out as they are. A
    // timeout has a number in that range but is no verdict on the request, so it is taken out. The
    // two others lie among the server's errors and are refusals all the same.
    return (status >= 0x0400 && status < 0x0500 && status != IPP_STATUS_ERROR_TIMEOUT) ||
           status == IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS || status == IPP_STATUS_ERROR_OPERATION_NOT_SUPPORTED;
}

// libcups keeps the last error for each thread and overwrites it with the next request, so this
// has to be called straight after the one that failed.
[[noreturn]] void fail(CupsError::Kind otherwise) {
    throw CupsError(isRefusal(cupsLastError()) ? CupsError::Refused : otherwise, cupsLastErrorString());
}

std::string queueUri(const std::string &queue) {
    char uri[1024];
    httpAssembleURIf(HTTP_URI_CODING_ALL, uri, sizeof uri, "ipp", nullptr, "localhost", 0, "/printers/%s",
                     queue.c_str());
    return uri;
}

// The request belongs to the caller until cupsDoRequest takes it. `uriName` is null for questions
// about no particular queue or job.
ipp_t *newRequest(ipp_op_t operation, const char *uriName, const std::string &uri,
                  std::initializer_list<const char *> wanted) {
    ipp_t *request = ippNewRequest(operation);
    if (uriName) ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, uriName, nullptr, uri.c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    // IPP_CONST_TAG makes the request point to the keywords instead of copying them, so they have
    // to be literals.
    ippAddStrings(request, IPP_TAG_OPERATION, IPP_CONST_TAG(IPP_TAG_KEYWORD), "requested-attributes",
                  int(wanted.size()), nullptr, wanted.begin());
    return request;
}

// The server forgets the titles of ended jobs, and reads them again only for somebody who wants more than their states.
constexpr std::initializer_list<const char *> jobAttributes{"job-id",
                                                            "job-name",
                                                            "job-state",
                                                            "job-state-reasons",
                                                            "time-at-creation",
                                                            "time-at-processing",
                                                            "job-impressions-completed",
                                                            "job-printer-state-message"};

std::string textOf(ipp_attribute_t *attribute, int index = 0) {
    // Null, for a missing value or one that isn't text, must not reach std::string.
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
    // A null answer has no attributes and gives no records. The callers rely on this when ask
    // reports something not found.
    for (ipp_attribute_t *value = ippFirstAttribute(answer); value; value = ippNextAttribute(answer)) {
        // Between two groups of the same kind libcups puts a separator without a name. It ends the
        // current record, so name, state, separator, name, state gives two records and not one
        // that is overwritten.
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

// Called once for each attribute, in whatever order the server sends them. What it leaves out
// keeps the value that the record began with.
void readQueue(CupsQueue &queue, const std::string &name, ipp_attribute_t *value) {
    if (name == "printer-name") queue.name = textOf(value);
    if (name == "printer-info") queue.description = textOf(value);
    if (name == "printer-location") queue.location = textOf(value);
    if (name == "device-uri") queue.uri = textOf(value);
    if (name == "printer-make-and-model") queue.model = textOf(value);
    // The number is taken over as it comes, so State has to use the protocol's own values.
    if (name == "printer-state") queue.state = CupsQueue::State(ippGetInteger(value, 0));
    if (name == "printer-is-accepting-jobs") queue.accepting = ippGetBoolean(value, 0);
    if (name == "printer-state-reasons") queue.reasons = reasonsOf(value);
    if (name == "printer-state-message") queue.message = textOf(value);
}

constexpr std::initializer_list<const char *> queueAttributes{
    "printer-name",          "printer-info",          "printer-location",      "device-uri",
    "printer-state",         "printer-state-reasons", "printer-state-message", "printer-is-accepting-jobs",
    "printer-make-and-model"};

void readJob(CupsJob &job, const std::string &name, ipp_attribute_t *value) {
    if (name == "job-id") job.number = ippGetInteger(value, 0);
    if (name == "job-name") job.title = textOf(value);
    if (name == "job-state") job.state = CupsJob::State(ippGetInteger(value, 0));
    // Any of several reasons may be the one, so the whole list is searched.
    if (name == "job-state-reasons") job.hasStoppedQueue = std::ranges::count(reasonsOf(value), "printer-stopped") > 0;
    if (name == "time-at-creation") job.createdAt = ippGetInteger(value, 0);
    if (name == "time-at-processing") job.begunAt = ippGetInteger(value, 0);
    if (name == "job-impressions-completed") job.sheets = ippGetInteger(value, 0);
    if (name == "job-printer-state-message") job.message = textOf(value);
}

// The driver's description file is the only place that has the names of its papers and options, so the old calls stay
// in use until a successor offers them.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

struct ClosePpd {
    void operator()(ppd_file_t *ppd) const { ppdClose(ppd); }
};

using Ppd = std::unique_ptr<ppd_file_t, ClosePpd>;

// Collects a group's options and then, by recursion, those of its subgroups. The marked choice is
// the one in force in `ppd` at this moment, so all marking has to be done before.
void readOptions(CupsSetup &setup, ppd_file_t *ppd, const ppd_group_t &group) {
    for (int i = 0; i < group.num_options; ++i) {
        const ppd_option_t &option = group.options[i];
        const ppd_choice_t *marked = ppdFindMarkedChoice(ppd, option.keyword);
        // The description may name a default that it doesn't offer: then nothing is chosen.
        CupsSetup::Option offered{option.keyword, option.text, group.text, marked ? marked->choice : "", {}};
        for (int k = 0; k < option.num_choices; ++k)
            offered.choices.push_back({option.choices[k].choice, option.choices[k].text});
        if (offered.name != "PageRegion") setup.options.push_back(std::move(offered)); // the same as the paper
    }
    for (int i = 0; i < group.num_subgroups; ++i)
        readOptions(setup, ppd, group.subgroups[i]);
}

// Points with a fraction only where there is one, whatever the machine's language.
std::string pointsText(float points) {
    // Works in hundredths as a whole number and sets the point by hand, since printf would take
    // the locale's. 288.5 becomes 28850, 288.50 and 288.5; 288 becomes 28800, 288.00, "288." and
    // 288.
    std::string text = std::to_string(std::lround(points * 100));
    text.insert(text.size() - 2, ".");
    while (text.back() == '0')
        text.pop_back();
    if (text.back() == '.') text.pop_back();
    return text;
}

CupsSetup readSetup(ppd_file_t *ppd) {
    CupsSetup setup;
    for (int i = 0; i < ppd->num_groups; ++i)
        readOptions(setup, ppd, ppd->groups[i]);
    // Without a name ppdPageSize gives the marked size. A PPD measures all four edges from the
    // lower left corner, so the last two values are differences: a width of 288 with its right
    // edge at 279 leaves 9.
    if (const ppd_size_t *size = ppdPageSize(ppd, nullptr))
        setup.paper = {size->name,
                       size->width,
                       size->length,
                       size->left,
                       size->bottom,
                       size->width - size->right,
                       size->length - size->top};
    // The bare name would lose the measurements. 288 by 432 points becomes Custom.288x432, a form
    // that CUPS accepts as a choice.
    if (setup.paper.name == "Custom")
        setup.paper.name += "." + pointsText(float(setup.paper.width)) + "x" + pointsText(float(setup.paper.height));
    // The marked choice of a custom size is only "Custom", so the full name replaces it and can be
    // passed back as a choice.
    for (CupsSetup::Option &option : setup.options)
        if (option.name == "PageSize" && !setup.paper.name.empty()) option.marked = setup.paper.name;
    if (ppd->variable_sizes)
        setup.customPapers = {{"", ppd->custom_min[0], ppd->custom_min[1]},
                              {"", ppd->custom_max[0], ppd->custom_max[1]}};
    return setup;
}

Ppd loadPpd(http_t *http, const std::string &queue) {
    // A time of 0 and an empty file name ask for a new file instead of a check on an old copy.
    // Deleting it falls to this function.
    time_t modified = 0;
    char file[1024] = "";
    if (cupsGetPPD3(http, queue.c_str(), &modified, file, sizeof file) != HTTP_STATUS_OK) fail(CupsError::Unreachable);
    // Opening reads the whole description, so the file can go at once, before the check that may
    // throw.
    Ppd ppd(ppdOpenFile(file));
    ::unlink(file);
    if (!ppd) throw CupsError(CupsError::Refused, "the driver of " + queue + " cannot be read");
    // Until this has run no choice is marked, and the user's settings are meant to replace
    // defaults.
    ppdMarkDefaults(ppd.get());
    return ppd;
}

// What the user has set for the queue. Answers whether it prints across.
bool markOwn(ppd_file_t *ppd, http_t *http, const std::string &queue) {
    std::string orientation;
    if (cups_dest_t *own = cupsGetNamedDest(http, queue.c_str(), nullptr)) {
        // These come after the defaults, so they win over them.
        cupsMarkOptions(ppd, own->num_options, own->options);
        if (const char *value = cupsGetOption("orientation-requested", own->num_options, own->options))
            orientation = value;
        cupsFreeDests(1, own);
    }
    // IPP numbers the orientations: 3 is upright, 4 and 5 are the two ways across, and 6 is upside
    // down.
    return orientation == "4" || orientation == "5";
}

// A choice with all that has to give way to it; false if the driver finds no way.
bool markResolved(ppd_file_t *ppd, const std::string &option, const std::string &choice) {
    // Turns down an option or choice that the description doesn't have before any conflicts are
    // looked for.
    if (!readSetup(ppd).offers(option, choice)) return false;
    cups_option_t *changes = nullptr;
    int count = 0;
    // The list starts empty and comes back with what has to be marked. It is applied only if all
    // conflicts could be solved, so a failure leaves the marks as they were, and it is freed
    // either way.
    const bool resolved = cupsResolveConflicts(ppd, option.c_str(), choice.c_str(), &count, &changes);
    if (resolved) cupsMarkOptions(ppd, count, changes);
    cupsFreeOptions(count, changes);
    return resolved;
}

#pragma GCC diagnostic pop

} // namespace

struct CupsClient::Connection {
    http_t *http =
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, connectLimitMs, nullptr);

    Connection() {
        // If this throws, the destructor doesn't run, and there is no connection for it to close.
        if (!http) throw CupsError(CupsError::Unreachable, "the print server does not answer");
        // The callback's 0 means to give up when the limit has passed; any other value would go on
        // waiting.
        httpSetTimeout(
            http, answerLimitSeconds, [](http_t *, void *) { return 0; }, nullptr);
    }
    ~Connection() { httpClose(http); }

    // Null if the server does not know the queue or job (any more).
    Answer ask(ipp_t *request, const char *resource = "/") {
        // cupsDoRequest frees the request whether it succeeds or not, so only the answer has to be
        // looked after.
        Answer answer(cupsDoRequest(http, request, resource));
        // This comes before the general check, which would throw for a missing queue as a refusal.
        if (cupsLastError() == IPP_STATUS_ERROR_NOT_FOUND) return nullptr;
        // Lower statuses are successes, including those where the server ignored some attributes.
        if (!answer || cupsLastError() >= IPP_STATUS_REDIRECTION_OTHER_SITE) fail(CupsError::Unreachable);
        return answer;
    }
};

CupsClient::CupsClient() : connection_(std::make_unique<Connection>()) {}
CupsClient::CupsClient(CupsClient &&) noexcept = default;
CupsClient::~CupsClient() = default;

std::vector<CupsQueue> CupsClient::queues() {
    const Answer answer = connection_->ask(newRequest(IPP_OP_CUPS_GET_PRINTERS, nullptr, {}, queueAttributes));
    return readGroups<CupsQueue>(answer.get(), IPP_TAG_PRINTER, readQueue); // a server without queues knows none
}

std::optional<CupsQueue> CupsClient::queue(const std::string &name) {
    const Answer answer =
        connection_->ask(newRequest(IPP_OP_GET_PRINTER_ATTRIBUTES, "printer-uri", queueUri(name), queueAttributes));
    const auto found = readGroups<CupsQueue>(answer.get(), IPP_TAG_PRINTER, readQueue);
    // A queue that the server doesn't know gave a null answer, and so no records.
    return found.empty() ? std::nullopt : std::optional(found.front());
}

void CupsClient::resume(const std::string &queue) {
    // Where the booth's user may not do this, nobody is asked for a password.
    cupsSetPasswordCB2(
        [](const char *, http_t *, const char *, const char *, void *) -> const char * { return nullptr; }, nullptr);
    // Asks for no attributes back. The path puts the request under the server's rules for
    // administration. A queue that no longer exists passes without an error, as the null answer is
    // ignored.
    connection_->ask(newRequest(IPP_OP_RESUME_PRINTER, "printer-uri", queueUri(queue), {"none"}), "/admin/");
}

std::vector<CupsJob> CupsClient::openJobs(const std::string &queue) {
    // Only number and state are asked for, so the other fields of these jobs carry no information.
    ipp_t *request = newRequest(IPP_OP_GET_JOBS, "printer-uri", queueUri(queue), {"job-id", "job-state"});
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "which-jobs", nullptr, "not-completed");
    const Answer answer = connection_->ask(request);
    return readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob);
}

// The queue's own state is looked at only when no job is open, which saves a request while there
// are some.
bool CupsClient::hasWork(const std::string &queue) { return !openJobs(queue).empty() || isFinishing(queue); }

// True while the queue is busy although none of its open jobs is being processed. An empty list
// counts as well: the last job can have left it while the printer is still at work. An unknown
// queue isn't finishing.
bool CupsClient::isFinishing(const std::string &queue) {
    const auto known = this->queue(queue);
    if (!known || known->state != CupsQueue::Processing) return false;
    const std::vector<CupsJob> jobs = openJobs(queue);
    return std::ranges::none_of(jobs, [](const CupsJob &job) { return job.state == CupsJob::Processing; });
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

CupsSetup CupsClient::setup(const std::string &queue, const CupsOptions &choices) {
    // An empty option skips the search for conflicts, so the choices are marked just as they are
    // given.
    return setupAfter(queue, choices, {}, {});
}

CupsSetup CupsClient::setupAfter(const std::string &queue, const CupsOptions &choices, const std::string &option,
                                 const std::string &choice) {
    // Each call loads the description anew, so marks from an earlier call have no effect on this
    // one.
    const Ppd ppd = loadPpd(connection_->http, queue);
    const bool landscape = markOwn(ppd.get(), connection_->http, queue);
    // A later mark replaces an earlier one of the same option, so the choices win over the user's
    // settings.
    for (const auto &[name, value] : choices)
        ppdMarkOption(ppd.get(), name.c_str(), value.c_str());
    if (!option.empty() && !markResolved(ppd.get(), option, choice))
        throw CupsError(CupsError::Refused, option + "=" + choice + " excludes what is chosen already");
    // Read only now, when all marks are set, so that it shows what the new option has changed
    // elsewhere.
    CupsSetup setup = readSetup(ppd.get());
    setup.landscape = landscape;
    return setup;
}

#pragma GCC diagnostic pop

const CupsSetup::Option *CupsSetup::find(const std::string &option) const {
    const auto found =
        std::find_if(options.begin(), options.end(), [&](const Option &offered) { return offered.name == option; });
    // The pointer leads into `options` and is valid only as long as that vector lives unchanged.
    return found == options.end() ? nullptr : &*found;
}

bool CupsSetup::offers(const std::string &option, const std::string &choice) const {
    const Option *offered = find(option);
    if (!offered) return false;
    // A measured size such as Custom.288x432 isn't in the list, which has it under the one name
    // "Custom". rfind with position 0 looks only at the beginning of the text.
    const std::string name = choice.rfind("Custom.", 0) == 0 ? "Custom" : choice;
    return std::any_of(offered->choices.begin(), offered->choices.end(),
                       [&](const Choice &one) { return one.name == name; });
}

std::vector<CupsJob> CupsClient::jobs(const std::string &queue, int firstNumber) {
    ipp_t *request = newRequest(IPP_OP_GET_JOBS, "printer-uri", queueUri(queue), jobAttributes);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "which-jobs", nullptr, "all");
    // Limits the list to jobs of the user named in the request. The number below leaves out the
    // jobs before it.
    ippAddBoolean(request, IPP_TAG_OPERATION, "my-jobs", 1);
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "first-job-id", firstNumber);
    const Answer answer = connection_->ask(request);
    return readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob);
}

std::vector<CupsJob> CupsClient::jobsTitled(const std::string &queue, const std::string &title) {
    std::vector<CupsJob> jobs = this->jobs(queue);
    // The titles are compared here, after the jobs have been fetched. Several may share one, hence
    // a list.
    std::erase_if(jobs, [&](const CupsJob &job) { return job.title != title; });
    return jobs;
}

std::optional<CupsJob> CupsClient::job(int number) {
    // CUPS numbers jobs across all its queues, so the number alone is enough.
    const std::string uri = "ipp://localhost/jobs/" + std::to_string(number);
    const Answer answer = connection_->ask(newRequest(IPP_OP_GET_JOB_ATTRIBUTES, "job-uri", uri, jobAttributes));
    const auto jobs = readGroups<CupsJob>(answer.get(), IPP_TAG_JOB, readJob);
    return jobs.empty() ? std::nullopt : std::optional(jobs.front());
}

// Job and document go in one request: the server knows the whole job or none.
int CupsClient::print(const std::string &queue, const std::string &pdf, const std::string &title,
                      const CupsOptions &options) {
    ipp_t *request = ippNewRequest(IPP_OP_PRINT_JOB);
    // What the printer's backend tells of the job comes in the job's language, and is compared with English words.
    ipp_attribute_t *language = ippFindAttribute(request, "attributes-natural-language", IPP_TAG_LANGUAGE);
    // ippNewRequest has already put in the language of the machine, so that value is replaced
    // instead of added a second time.
    ippSetString(request, &language, 0, "en");
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, queueUri(queue).c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "requesting-user-name", nullptr, cupsUser());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "job-name", nullptr, title.c_str());
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_MIMETYPE, "document-format", nullptr, CUPS_FORMAT_PDF);
    cups_option_t *list = nullptr;
    int count = 0;
    for (const auto &[name, value] : options)
        count = cupsAddOption(name.c_str(), value.c_str(), count, &list);
    // The request holds its own copies after this, and the list can be freed.
    cupsEncodeOptions2(request, count, list, IPP_TAG_JOB);
    cupsFreeOptions(count, list);

    const std::string resource = "/printers/" + queue;
    const Answer answer(cupsDoFileRequest(connection_->http, request, resource.c_str(), pdf.c_str()));
    ipp_attribute_t *number = answer ? ippFindAttribute(answer.get(), "job-id", IPP_TAG_INTEGER) : nullptr;
    // Only a job number proves that the job was taken. If the connection broke, the server may
    // have it nevertheless, so the error is Uncertain and not Unreachable: whoever simply repeats
    // the call could print twice. A clear refusal is still reported as Refused.
    if (cupsLastError() >= IPP_STATUS_REDIRECTION_OTHER_SITE || !number) fail(CupsError::Uncertain);
    return ippGetInteger(number, 0);
}

void CupsClient::cancel(const std::string &queue, int number) {
    const ipp_status_t status = cupsCancelJob2(connection_->http, queue.c_str(), number, 0);
    // "Not possible" is the answer for a job that has already ended, so there is nothing left to
    // cancel. A number that the server doesn't know is thrown as Refused.
    if (status >= IPP_STATUS_REDIRECTION_OTHER_SITE && status != IPP_STATUS_ERROR_NOT_POSSIBLE)
        fail(CupsError::Unreachable);
}
