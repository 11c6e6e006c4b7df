#pragma once

#include <ctime>
#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

// The print server did not do what it was asked.
struct CupsError : std::runtime_error {
    enum Kind {
        Unreachable, // nothing was sent
        Refused,     // the server said no, nothing prints
        Uncertain    // the answer got lost: the job may print
    };
    CupsError(Kind kind, const std::string &message) : std::runtime_error(message), kind(kind) {}
    Kind kind;
};

struct CupsQueue {
    enum State { Idle = 3, Processing = 4, Stopped = 5 };
    std::string name, description, location, uri;
    std::string model; // as its driver calls it
    State state = Idle;
    bool accepting = true;
    std::vector<std::string> reasons; // such as "media-empty-error"
    std::string message;              // what the printer's backend said last. A job's own may stay at a warning
};

struct CupsJob {
    enum State { Pending = 3, Held, Processing, Stopped, Cancelled, Aborted, Completed };
    int number = 0;
    std::string title;
    State state = Pending;
    std::time_t createdAt = 0, begunAt = 0; // the latter is 0 if it has only waited
    int sheets = 0;                         // that the driver has begun to prepare
    bool hasStoppedQueue = false;           // or waits behind one that has; not if somebody has stopped it
    std::string message;                    // the server's or the printer's own words
};

struct CupsPaper {
    std::string name;
    double width = 0, height = 0;                    // points
    double left = 0, bottom = 0, right = 0, top = 0; // how much of that the driver never prints on
};

// What a queue's driver offers. The marked choice of each option is what prints when nothing is said.
struct CupsSetup {
    struct Choice {
        std::string name, label;
    };
    struct Option {
        std::string name, label, group, marked; // a paper of one's own is marked as "Custom.288x432", in points
        std::vector<Choice> choices;
    };
    std::vector<Option> options;                                 // in the driver's order, group by group
    CupsPaper paper;                                             // the marked one
    std::optional<std::pair<CupsPaper, CupsPaper>> customPapers; // the smallest and the largest that it takes
    bool landscape = false;

    const Option *find(const std::string &option) const;
    bool offers(const std::string &option, const std::string &choice) const;
};

using CupsOptions = std::map<std::string, std::string>;

// The system's print server. All calls block, for some seconds at most when the server hangs: make them in a worker,
// each thread with a client of its own. Throws CupsError.
class CupsClient {
public:
    CupsClient();
    ~CupsClient();
    CupsClient(CupsClient &&) noexcept;

    std::vector<CupsQueue> queues();
    std::optional<CupsQueue> queue(const std::string &name); // nothing if there is none
    void resume(const std::string &queue);                   // one that has stopped prints again
    bool hasWork(const std::string &queue);                  // somebody's job that its printer has not ended

    // Whether its printer is still at a job that was cancelled: the server calls that one ended at once.
    bool isFinishing(const std::string &queue);

    // As the queue is set, with some options chosen differently. Those that the driver doesn't know are left out.
    CupsSetup setup(const std::string &queue, const CupsOptions &choices = {});

    // The same after one more choice. Whatever it excludes is chosen anew, so that no two choices contradict each
    // other; Refused if there is no way.
    CupsSetup setupAfter(const std::string &queue, const CupsOptions &choices, const std::string &option,
                         const std::string &choice);

    // Ended ones too; none if there is no such queue (any more). The server reads each ended job from its disk, so
    // whoever asks often names the first number that is new to him.
    std::vector<CupsJob> jobs(const std::string &queue, int firstNumber = 1);
    std::vector<CupsJob> jobsTitled(const std::string &queue, const std::string &title);
    std::optional<CupsJob> job(int number); // nothing if the server does not know it (any more)

    // The number of the new job.
    int print(const std::string &queue, const std::string &pdf, const std::string &title, const CupsOptions &options);
    void cancel(const std::string &queue, int number); // a job that has ended is left as it is

private:
    std::vector<CupsJob> openJobs(const std::string &queue); // anybody's, without their titles

    struct Connection;
    std::unique_ptr<Connection> connection_;
};
