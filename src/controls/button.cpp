/*
 * Keeps the caption as the host set it and derives the shown text from it again whenever the
 * caption, the wrap setting or the width changes.
 */
#include "controls/button.h"

#include "controls/common/relay.h"

#include <QStyleOptionButton>

namespace controls {
namespace {

// Adds words to the last line while they fit. A word wider than the width still gets a line of its
// own, uncut.
QString wrapped(const QString &text, const QFontMetrics &metrics, int width)
{
    QStringList lines;
    for (const QString &word : text.split(' ')) {
        if (lines.isEmpty() || metrics.size(Qt::TextShowMnemonic, lines.last() + ' ' + word).width() > width)
            lines << word;
        else
            lines.last() += ' ' + word;
    }
    return lines.join('\n');
}

} // namespace

ButtonX::ButtonX(const QString &name, QWidget *parent)
    : QPushButton(parent), CommonMembers(*this, name, clBtnFace)
{
    // Otherwise a dialog could make this button its default and press it on Enter.
    setAutoDefault(false);
    connect(this, &QPushButton::clicked, this, &ButtonX::OnClick);
    new InputRelay(this, {.keyPress = [this](short &key) { Q_EMIT OnKeyPress(key); }});
}

void ButtonX::SetCaption(const QString &caption)
{
    m_caption = caption;
    showCaption();
}

void ButtonX::SetDefault(bool isDefault)
{
    m_default = isDefault;
    update();
}

void ButtonX::SetWordWrap(bool wrap)
{
    m_wordWrap = wrap;
    showCaption();
}

void ButtonX::initStyleOption(QStyleOptionButton *option) const
{
    QPushButton::initStyleOption(option);
    // Changes only what the style draws; QPushButton's own default flag stays untouched.
    option->features.setFlag(QStyleOptionButton::DefaultButton, m_default);
}

void ButtonX::resizeEvent(QResizeEvent *)
{
    if (m_wordWrap)
        showCaption();
}

void ButtonX::showCaption()
{
    const int room = width() - 2 * style()->pixelMetric(QStyle::PM_ButtonMargin);
    setText(m_wordWrap ? wrapped(m_caption, fontMetrics(), room) : m_caption);
}

} // namespace controls
