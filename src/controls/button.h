/*
 * Gives QPushButton the properties and signals a host works with, and holds the caption and
 * default look in its own members.
 */
#pragma once

#include "controls/common/members.h"

#include <QPushButton>

namespace controls {

// A push button that leaves Enter and Escape to its window, whatever Default and Cancel say.
class ButtonX : public QPushButton, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(QString Caption READ Caption WRITE SetCaption)
    Q_PROPERTY(bool Default READ Default WRITE SetDefault)
    Q_PROPERTY(bool WordWrap READ WordWrap WRITE SetWordWrap)
    Q_PROPERTY(bool Cancel MEMBER Cancel)

public:
    explicit ButtonX(const QString &name, QWidget *parent = nullptr);

    QString Caption() const { return m_caption; }
    void SetCaption(const QString &caption);
    bool Default() const { return m_default; } // only its look
    void SetDefault(bool isDefault);
    bool WordWrap() const { return m_wordWrap; }
    void SetWordWrap(bool wrap);

    // Stored for the host; the button itself never acts on it.
    bool Cancel = false;

Q_SIGNALS:
    void OnClick();
    // Key is passed by reference, so a directly connected slot can change the value its sender
    // holds.
    void OnKeyPress(short &Key);

protected:
    void initStyleOption(QStyleOptionButton *option) const override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void showCaption();

    // The caption without the added line breaks, which text() may contain.
    QString m_caption;
    bool m_default = false;
    bool m_wordWrap = false;
};

} // namespace controls
