#pragma once

#include "editors/waveform/core/editing.h"

#include <QWidget>

class QCheckBox;
class QGroupBox;
class QLineEdit;
class QPushButton;

namespace waveform {

// What the panels need of the window that holds the levels.
class LevelEditor
{
public:
    using Change = std::function<Result<void>(Levels &)>;

    // Tells the failure, and shows whatever has changed. Whether it went well.
    virtual bool change(const Change &change) = 0;
    virtual bool changeNumber(const QString &number) = 0; // of levels, all of which are shown then
    virtual const ProcessedLevels &shownLevels() const = 0;
    virtual const SpecTexts &specTexts() const = 0;
    virtual const TChanSpec &spec() const = 0;
    virtual bool askChannel() = 0; // whose specification is shown then
    virtual bool isVeruZuv() const = 0;

protected:
    ~LevelEditor() = default;
};

// "Edit Levels": creates levels, and changes a block of them.
class EditPanel : public QWidget
{
    Q_OBJECT

public:
    explicit EditPanel(LevelEditor &editor);

    // Names the boxes with entries that no button has brought into the levels since. Empty without any.
    QString unapplied() const;

private:
    using BlockChange = std::function<Result<void>(Levels &, LevelBlock)>;
    using Selection = Result<LevelBlock>(const SelectionTexts &texts, std::size_t count);

    QWidget *numberBox();
    QWidget *blockBox();
    QWidget *typeBox();
    QWidget *modeBox();
    QWidget *limitBox();
    QWidget *durationBox();
    QWidget *endBox();
    QWidget *reportBox();
    QWidget *rangeBox();

    // A button whose box holds nothing unapplied once `apply` went well.
    QPushButton *command(const QString &name, const QString &caption, std::function<bool()> apply);
    void noteEntries(QGroupBox &box);

    bool changeBlock(const BlockChange &change, Selection &select = selectLevels);
    bool applyMode(char mode, const QString &value, const QString &increment);
    bool applyRange(const QString &choice);

    LevelEditor &m_editor;
    QStringList m_unapplied; // titles of boxes
    QCheckBox *m_single = nullptr;
    QLineEdit *m_from = nullptr, *m_to = nullptr;
};

} // namespace waveform
