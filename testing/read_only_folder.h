#pragma once

#include <QString>
#include <sys/stat.h>
#include <unistd.h>

// While it lives, nothing can be made or replaced in the folder, not even when root runs the tests: it may write
// everywhere, so the test becomes a plain user.
class ReadOnlyFolder {
public:
    explicit ReadOnlyFolder(const QString &folder) : folder_(folder.toUtf8()) {
        constexpr uid_t nobody = 65534;
        ::chmod(folder_.constData(), 0555);
        if (user_ == 0 && ::seteuid(nobody) != 0) ::_exit(1);
    }
    ~ReadOnlyFolder() {
        if (user_ == 0 && ::seteuid(user_) != 0) ::_exit(1);
        ::chmod(folder_.constData(), 0755);
    }
    Q_DISABLE_COPY(ReadOnlyFolder)

private:
    const QByteArray folder_;
    const uid_t user_ = ::geteuid();
};
