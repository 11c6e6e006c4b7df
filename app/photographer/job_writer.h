#pragma once

#include "base/stored_record.h"

// An empty text is null in the file.
struct JobWriter : RecordWriter, NullTextWriter {
    explicit JobWriter(QJsonObject &object) : RecordWriter(object), NullTextWriter(object) {}
    using NullTextWriter::operator();
    using RecordWriter::operator();
};
