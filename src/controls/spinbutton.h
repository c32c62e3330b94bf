#pragma once

#include "controls/common/members.h"

class QAbstractButton;

namespace controls {

// An up button over a down button. One that is held goes on clicking.
class SpinButtonX : public QWidget, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(short UpNumGlyphs READ UpNumGlyphs WRITE SetUpNumGlyphs)
    Q_PROPERTY(short DownNumGlyphs READ DownNumGlyphs WRITE SetDownNumGlyphs)

public:
    explicit SpinButtonX(const QString &name, QWidget *parent = nullptr);

    // 1 to 4, kept for the host; the desktop's style draws the arrows.
    short UpNumGlyphs() const { return m_upGlyphs; }
    void SetUpNumGlyphs(short count);
    short DownNumGlyphs() const { return m_downGlyphs; }
    void SetDownNumGlyphs(short count);

    QSize sizeHint() const override { return {20, 25}; }

Q_SIGNALS:
    void OnDownClick();
    void OnUpClick();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QAbstractButton *m_up;
    QAbstractButton *m_down;
    short m_upGlyphs = 1;
    short m_downGlyphs = 1;
};

} // namespace controls
