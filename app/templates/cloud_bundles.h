#pragma once

#include "base/async.h"
#include "templates/template_bundle.h"
#include "templates/template_preview.h"

#include <array>
#include <map>
#include <stop_token>

// The bundles behind one list of cloud templates. Each is fetched once, two at a time and the most urgent first, and
// keeps its pictures on the disk; what nobody waits for any more is left. A failure stays until the list is read anew.
class CloudBundles : public QObject {
    Q_OBJECT

public:
    enum Urgency {
        Asked,       // by a finger
        TopOfFolder, // the card that a folder shows in front
        Seen         // all others in sight
    };
    using Fetch = std::function<QCoro::Task<TemplateBundle>(QString id, QString folder, std::stop_token)>;

    // `folder` belongs to this list, and goes with it.
    CloudBundles(QString folder, Fetch fetch);
    ~CloudBundles() override;

    // Who calls it holds this object until the answer.
    QCoro::Task<TemplateBundle> get(QString id);

    // For cards: each wish ends with leave().
    void want(const QString &id, Urgency urgency);
    void leave(const QString &id, Urgency urgency);

    const TemplateBundle *find(const QString &id) const; // null: not here yet
    QString problem(const QString &id) const;            // why it never will be
    TemplatePreview previewOf(const TemplateBundle &bundle) const;

signals:
    void changed(const QString &id); // it is here, or has failed

private:
    struct Folder {
        const QString path;
        ~Folder();
    };
    struct Line {
        std::array<int, 3> wishes{}; // by urgency
        int turn = 0;
        bool isRunning = false;
        std::stop_source stop;
        std::optional<TemplateBundle> bundle;
        std::optional<Problem> problem;
        QPromise<void> end;

        bool isDone() const { return bundle || problem; }
        std::optional<Urgency> urgency() const;
    };

    Line &lineOf(const QString &id);
    void startSoon();
    void startNext();
    QCoro::Task<> run(QString id);

    const std::shared_ptr<const Folder> folder_;
    const Fetch fetch_;
    std::map<QString, Line> lines_;
    int running_ = 0;
    const std::shared_ptr<PictureCache> pictures_ = std::make_shared<PictureCache>(24); // about what one sees
};
