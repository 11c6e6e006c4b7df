/*
 * Builds a guest's upload form by hand and posts it to the server's own address, taking only the
 * path from the page's link. Name, length and video go as parts of one multipart body, and any
 * answer but 200 fails the test without stopping it.
 */
#pragma once

#include "cloud/tests/upload_booth.h"

// Sends a video from a phone, as the page behind a blessing's code does it.
inline void sendBlessing(UploadBooth &booth, const MakerServer &server, const QUrl &page, const QString &guest,
                         int seconds) {
    QByteArray body;
    // The names carry their own quotes, so the third can add a file name to the same header line.
    // Its content has ftyp after four bytes, as an MP4 file does.
    const QList<std::pair<QByteArray, QByteArray>> fields{{"\"guestName\"", guest.toUtf8()},
                                                          {"\"duration\"", QByteArray::number(seconds)},
                                                          {"\"video\"; filename=\"video\"", "    ftyp a video"}};
    for (const auto &[name, value] : fields)
        body += "--part\r\nContent-Disposition: form-data; name=" + name + "\r\n\r\n" + value + "\r\n";
    const HttpRequest request{.method = "POST",
                              .address = QUrl(server.address() + page.path()),
                              .headers = {{"Content-Type", "multipart/form-data; boundary=part"}},
                              .body = body + "--part--\r\n"};
    EXPECT_EQ(async::wait(booth.http.send(request)).status, 200);
}
