#pragma once

#include "ui/plugged_disks.h"

#include <QAbstractListModel>
#include <QCoroTask>
#include <QPointer>
#include <QUrl>
#include <QtQml/qqmlregistration.h>
#include <algorithm>
#include <optional>

// Where people keep files: one tap away.
struct FilePlace {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString key MEMBER key)   // of its text; none for a stick
    Q_PROPERTY(QString name MEMBER name) // of a stick
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QString path MEMBER path)

public:
    QString key, name, icon, path;
};

// What a FileChooser shows: the folders and files of one folder, and which of them are chosen. It asks the disk in
// threads of its own, and follows the sticks that come and go while it is `active`.
class FileChooserModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Wanted wanted MEMBER wanted_ NOTIFY changed)
    Q_PROPERTY(QStringList endings MEMBER endings_ NOTIFY changed) // such as "jpg"; none: every file
    Q_PROPERTY(bool active READ isActive WRITE setActive NOTIFY changed)
    Q_PROPERTY(QString folder READ folder NOTIFY changed)
    Q_PROPERTY(QString folderName READ folderName NOTIFY changed)
    Q_PROPERTY(bool canGoUp READ canGoUp NOTIFY changed)
    Q_PROPERTY(bool reading MEMBER isReading_ NOTIFY changed)
    Q_PROPERTY(QVariantList places READ places NOTIFY placesChanged) // FilePlace
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(bool hasFiles READ hasFiles NOTIFY changed)                            // beside folders
    Q_PROPERTY(QString fileName READ fileName WRITE setFileName NOTIFY answerChanged) // of a new file
    Q_PROPERTY(QStringList answer READ answer NOTIFY answerChanged)                   // full paths; none: not yet
    Q_PROPERTY(bool replaces READ replaces NOTIFY answerChanged) // the new file takes the place of another

public:
    enum Wanted { File, Files, Folder, NewFile };
    Q_ENUM(Wanted)

    bool isActive() const { return disks_ != nullptr; }
    void setActive(bool active);
    QString folder() const { return folder_; }
    QString folderName() const;
    bool canGoUp() const;
    QVariantList places() const;
    int count() const { return int(entries_.size()); }
    bool hasFiles() const { return !std::ranges::all_of(entries_, &Entry::isFolder); }
    QString fileName() const { return fileName_; }
    void setFileName(const QString &name);
    QStringList answer() const;
    bool replaces() const;

    Q_INVOKABLE void enter(const QString &folder);
    Q_INVOKABLE void goUp();
    Q_INVOKABLE void tap(int row);      // enters a folder; chooses a file, or no longer
    Q_INVOKABLE void chooseTo(int row); // all from the last tapped one on
    Q_INVOKABLE void chooseAll();       // as they were taken: the first one comes first

    // What a script answers instead of a person: BOOTH_CHOOSE=FILE:FILE. Empty when a person is asked.
    Q_INVOKABLE QStringList scriptedAnswer() const;

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void placesChanged();
    void answerChanged();

private:
    struct Entry {
        QString name, path, details;
        bool isFolder = false;
        QUrl thumbnail;
        qint64 changed = 0;
    };
    using Entries = std::vector<Entry>;
    static std::optional<Entries> read(const QString &folder, bool foldersOnly, const QStringList &endings);
    static QCoro::Task<> show(QPointer<FileChooserModel> self, QString folder);
    QStringList filesAsTaken(int first, int last) const;
    void setChosen(const QStringList &chosen);
    void showDisks();
    QStringList disks() const { return disks_ ? disks_->folders() : QStringList(); }

    Wanted wanted_ = File;
    QStringList endings_;
    QString folder_;
    bool isReading_ = false;
    int visit_ = 0; // the latest folder wins
    Entries entries_;
    QStringList chosen_; // paths
    int lastTapped_ = 0;
    QString fileName_;
    std::unique_ptr<PluggedDisks> disks_;
};
