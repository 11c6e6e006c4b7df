/*
 * Feeds a file to OpenSSL's SHA-256 in pieces of 1 MiB, so the memory needed doesn't grow with the
 * file.
 */
#include "platform/file_digest/file_digest.h"

#include <QFile>
#include <memory>
#include <openssl/evp.h>

// With the processor's own instructions for it, which Qt doesn't use.
QByteArray sha256OfFile(const QString &path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly | QFile::Unbuffered)) return {};
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr);
    QByteArray piece(1 << 20, Qt::Uninitialized);
    qint64 read = 0;
    while ((read = file.read(piece.data(), piece.size())) > 0)
        EVP_DigestUpdate(context.get(), piece.constData(), size_t(read));
    // The loop ends with 0 at the end of the file but -1 on an error; a digest of half a file must
    // not pass for the whole.
    if (read < 0) return {};
    QByteArray digest(32, Qt::Uninitialized);
    EVP_DigestFinal_ex(context.get(), reinterpret_cast<unsigned char *>(digest.data()), nullptr);
    return digest.toHex();
}
