#pragma once

#include <QByteArray>

#include <chrono>
#include <optional>

namespace simulator {

// What runs on a board after a reset or a loss of power: it answers every request by asking for the firmware,
// until it has an image whose blocks all came in order and whose footer is sound.
class Loader
{
public:
    static constexpr quint8 replyKind = 0;

    enum class Image { FromTester, FromProcessorBoard };

    bool isActive() const { return m_isActive; }
    void enter(Image image = Image::FromTester);
    std::chrono::milliseconds fromProcessorBoard{150}; // that such an image takes, from the first request on

    // `frame` begins with the board's tag.
    void receive(QByteArrayView frame);

    // The last one that it has started; empty for the firmware that the board was switched on with.
    const QByteArray &image() const { return m_image; }

private:
    bool m_isActive = false;
    Image m_source = Image::FromTester;
    std::optional<std::chrono::steady_clock::time_point> m_firstRequest;
    QByteArray m_blocks;
    QByteArray m_image;
};

// An image of `size` bytes that a loader takes. `built` counts days since 30 December 1899.
QByteArray firmwareImage(double built, const QByteArray &comment = {}, int size = 2500);

} // namespace simulator
