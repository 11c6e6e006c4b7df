#pragma once

#include "photographer/job_settings.h"
#include "photographer/job_steps.h"

// Makes a print of each photographer's photo, one after the other, and yields to guests. Each step is on the disk
// before the next one begins, so after a crash a job goes on where it was; only a print that was being ordered then is
// left to the operator.
class PhotographerPipeline : public QObject {
    Q_OBJECT

public:
    using Services = JobSteps::Services;
    PhotographerPipeline(const Services &services, JobSettings &settings);

    // Takes on a job that is on the disk. A place in the print queue tells the operator of it.
    void add(const JobDocument &document);
    bool has(const QString &key) const { return places_.contains(key); }

    // Whether the booth has work to do. Jobs whose photos a retouching program has may wait for days.
    bool isBusy() const { return places_.size() > away_.size(); }

    // Whether a job of the event is being made or delivered just now.
    bool isWorkingFor(const QString &eventId) const;

    // Takes on all open jobs: those of the last run, and those that failed.
    QCoro::Task<> resume();

    // The same for the operator, who reads the status; without an event for all of them. Photos that nobody has
    // retouched yet follow what the operator has chosen for the event by now.
    QCoro::Task<> retry(QString eventId);

    // Gives a job's photos to a retouching program. They come back by takeBack(), maybe days later or after a restart.
    // Until then each resume() hands them over again.
    void setHandOff(JobSteps::HandOff handOff) { steps_.setHandOff(std::move(handOff)); }
    // The booth's own copies of the retouched photos, in the job's order. They are kept when it ends, unless it says
    // that they came too late: the job has gone on without them.
    QCoro::Task<bool> takeBack(QString key, QStringList photos);

    // For the operator: of the last job, and of the last retouching, wherever it is done.
    const QString &status() const { return status_; }
    const QString &retouchStatus() const { return retouchStatus_; }
    void setRetouchStatus(const QString &status);

    void stop(); // for the program's end: no further step begins

signals:
    void statusChanged();
    void failed(const QString &message);          // also of a print that was held back
    void reviewNeeded(const QStringList &photos); // whose prints may not have come out

private:
    struct Waiting {
        QDateTime receivedAt;
        QString id, key;
        auto order() const { return std::tie(receivedAt, id); }
    };
    enum class Next { Deliver, Wait, Leave };
    using Made = std::pair<Next, QByteArray>; // with the print, if it isn't on the disk yet

    PrintPlaceRef reservePlace(const JobDocument &document);
    QCoro::Task<> showInQueue(std::weak_ptr<PrintPlace> waiting, QString photo);
    QCoro::Task<int> takeUp(QString eventId, bool isAsked);
    QCoro::Task<> renewRetouch(QString key);
    QCoro::Task<> work();
    QCoro::Task<> delivered(); // no job is being delivered any more
    QCoro::Task<> workOn(QString key);
    QCoro::Task<Made> make(QString key, JobSteps::JobRef job);
    QCoro::Task<> deliver(JobSteps::JobRef job, QByteArray print);
    QCoro::Task<> noteFailure(JobSteps::JobRef job, std::exception_ptr failure);
    QCoro::Task<bool> takeBackNow(QString key, QStringList photos);
    QCoro::Task<> keepCancelled(QString key);

    void noteCancelled();
    void leave(const QString &key);
    void setStatus(const QString &status);

    const Services services_;
    JobSettings &settings_;
    DeliveryArchive deliveries_;
    JobSteps steps_;
    QList<Waiting> waiting_;               // in the order in which they came
    QHash<QString, PrintPlaceRef> places_; // of all jobs in hand
    QSet<QString> away_;                   // those whose photos a retouching program has
    QSet<QString> cancelled_;              // prints that the operator doesn't want any more
    QStringList reviews_;
    QList<JobSteps::JobRef> atWork_;
    async::Chain turns_;
    async::Chain pictures_; // for the print queue: a start may find a thousand photos, and not all fit into memory
    std::optional<async::Shared<void>> delivering_;
    QString status_, retouchStatus_;
    bool isWorking_ = false, isStopped_ = false;
};
