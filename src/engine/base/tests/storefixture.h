#pragma once

#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "testing/bench/bench.h"

namespace test {

// The bytes of a file, set by their offsets.
struct Image : QByteArray {
    explicit Image(qsizetype size, char fill = 0) : QByteArray(size, fill) {}

    template<typename T>
    Image &set(qsizetype offset, T value)
    {
        return text(offset, platform::bytesOf(value));
    }

    Image &text(qsizetype offset, QByteArrayView bytes)
    {
        replace(offset, bytes.size(), bytes);
        return *this;
    }
};

struct StoreFixture : testing::Test {
    static QString path(const QString &name) { return Bench::sysPath + u'\\' + name; }
    static QByteArray content(const QString &name) { return contentOf(path(name)); }
    static void put(const QString &name, QByteArrayView bytes) { putFile(path(name), bytes); }

    template<typename T>
    static T stored(const QString &name, qsizetype offset)
    {
        return platform::valueAt<T>(content(name), offset);
    }

    Bench bench{engine::linkedApi(), {.channels = 16, .auxBoards = 1}};
};

} // namespace test
