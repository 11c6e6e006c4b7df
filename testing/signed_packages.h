/*
 * Makes a key with gpg in a temporary home and builds small packages with dpkg-deb, signed by
 * scripts/sign-package if wanted. The constructor makes the key first, as signing needs it, and
 * run() hands each program the environment that leads to it. A program that fails or takes over a
 * minute ends the test program with its error output.
 */
#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

// Small Debian packages named like the booth's, and a maker's key that exists as long as this object.
class SignedPackages {
public:
    SignedPackages() {
        environment_.insert("GNUPGHOME", folder_.path());
        // With --batch and an empty passphrase nothing waits for somebody to type; "never" is when
        // the key expires.
        run("gpg", {"--batch", "--quiet", "--passphrase", "", "--quick-gen-key", "maker", "ed25519", "sign", "never"});
        run(script(), {"maker", "--public", keys()});
    }
    // gpg leaves an agent running for this home. It ends here, before folder_ is removed with the
    // members.
    ~SignedPackages() { run("gpgconf", {"--kill", "all"}); }

    QString keys() const { return folder_.filePath("keys"); } // the public one, for PackageInstaller

    // Its content is `size` bytes that don't shrink.
    QString make(const QString &version, bool isSigned = true, int size = 1000) const {
        const QString content = folder_.filePath("content"), package = folder_.filePath("booth_" + version + ".deb");
        // The shell gets the arguments after its script as $0, $1 and $2: the content folder, the
        // version and the size. The folder serves every package, and both files in it are written
        // anew each time.
        const QString control = "mkdir -p $0/DEBIAN $0/opt && head -c $2 /dev/urandom >$0/opt/booth && printf "
                                "'Package: snapkiosk\nVersion: %s\nArchitecture: all\nMaintainer: a <a@b.example>\n"
                                "Description: booth\n' $1 >$0/DEBIAN/control";
        run("sh", {"-c", control, content, version, QString::number(size)});
        run("dpkg-deb", {"-Zgzip", "--root-owner-group", "--build", content, package});
        if (isSigned) run(script(), {"maker", package});
        return package;
    }

private:
    static QString script() { return QCoreApplication::applicationDirPath() + "/../../scripts/sign-package"; }
    void run(const QString &program, const QStringList &arguments) const {
        QProcess process;
        process.setProcessEnvironment(environment_);
        process.setStandardOutputFile(QProcess::nullDevice());
        process.start(program, arguments);
        if (!process.waitForFinished(60'000) || process.exitCode() != 0)
            qFatal("%s: %s", qPrintable(program), process.readAllStandardError().constData());
    }

    QTemporaryDir folder_;
    QProcessEnvironment environment_ = QProcessEnvironment::systemEnvironment();
};
