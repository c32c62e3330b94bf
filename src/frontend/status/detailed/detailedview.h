#pragma once

#include "records/channelstate.h"
#include "records/numbers.h"
#include "records/screens.h"

#include <QScrollArea>

class QLabel;
class QLineEdit;

namespace controls {
class SpinEditX;
}

namespace frontend {

class ChannelModel;
class Readings;
class StepGrid;
class ViewSafetyForm;
struct DetailedTexts;

// The tab "Detailed": one channel in depth.
class DetailedView : public QScrollArea
{
    Q_OBJECT

public:
    explicit DetailedView(ChannelModel &channels);

    // Nothing while the box holds no channel's number.
    std::optional<int> channel() const;
    // While the page is shown, no click or scan elsewhere turns it to another channel.
    void showCurrentChannel();
    // Once a second while the tab is shown.
    void UpdateDetailed();
    void hideSafetyData();

Q_SIGNALS:
    void stateShown(records::ChannelState state);
    void menuRequested();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    // What tells one test from another.
    struct Test {
        int channel = -1;
        QString name, procedure;
        records::FilePointer HdrPtr = 0;

        bool operator==(const Test &) const = default;
    };

    QWidget *makeChannelInfo();
    QWidget *makeTestInfo();
    QLineEdit *textField(const QString &name, records::DetailedText text,
                         Qt::Alignment alignment = Qt::AlignHCenter);
    void ChannelEdit_OnChange();
    void showNothing();
    void showTexts(const DetailedTexts &texts);
    void showTest(int channel);
    void showSafetyData();

    ChannelModel &m_channels;
    controls::SpinEditX *m_channelEdit;
    QLineEdit *m_state = nullptr;
    QLabel *m_deviceLabel = nullptr;
    std::vector<std::pair<QLineEdit *, records::DetailedText>> m_textFields;
    std::vector<QLineEdit *> m_testFields;
    StepGrid *m_steps;
    Readings *m_readings;
    ViewSafetyForm *m_safety = nullptr;

    Test m_shownTest;
    int m_shownStep = 0;
    bool m_readsStepsAgain = false;
};

} // namespace frontend
