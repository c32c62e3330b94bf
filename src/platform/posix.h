#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <cerrno>
#include <chrono>
#include <functional>
#include <utility>

// What the sources of the platform layer share. Nobody outside it includes this.
namespace platform::posix {

inline constexpr int fileMode = 0666;
inline constexpr int folderMode = 0777;
inline constexpr char temporaryPrefix[] = ".trevik-unfinished-"; // of files that no listing shows

class Descriptor
{
public:
    explicit Descriptor(int descriptor = -1) : m_descriptor(descriptor) {}
    Descriptor(Descriptor &&other) noexcept : m_descriptor(other.release()) {}
    Descriptor &operator=(Descriptor &&other) noexcept
    {
        std::swap(m_descriptor, other.m_descriptor);
        return *this;
    }
    ~Descriptor();

    explicit operator bool() const { return m_descriptor >= 0; }
    int get() const { return m_descriptor; }
    int release() { return std::exchange(m_descriptor, -1); }

private:
    int m_descriptor;
};

template<typename Call>
auto retry(Call call)
{
    auto result = call();
    while (result < 0 && errno == EINTR)
        result = call();
    return result;
}

QString reason(int error);
// "Cannot <action> "<subject>": <reason>."
tl::unexpected<QString> cannot(const char *action, const QString &subject, int error = errno);

QByteArray encodedPath(const QString &path); // nativePath(), as the system calls take it
bool makeFolders(const QByteArray &folder);
bool writeAll(int descriptor, QByteArrayView bytes);
void forEachEntry(const QByteArray &folder, const std::function<void(const char *name)> &visit);

// Where the running programs meet under `name`, whatever its letter case. The folder may not exist yet.
QByteArray meetingPlace(const char *kind, const QString &name);
QByteArray parentOf(const QByteArray &path);
QByteArray uniqueName();

// False when none of poll()'s `events` came within `wait`.
bool waitFor(int descriptor, short events, std::chrono::microseconds wait);

} // namespace platform::posix
