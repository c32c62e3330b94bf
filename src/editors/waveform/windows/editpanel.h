#pragma once

#include "editors/waveform/core/editing.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;

namespace waveform {

// What the panels need of the window that holds the levels.
class LevelEditor
{
public:
    using Change = std::function<Result<void>(Levels &)>;

    // Tells the failure, and shows whatever has changed.
    virtual void change(const Change &change) = 0;
    virtual void changeNumber(const QString &number) = 0; // of levels, all of which are shown then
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

    void changeBlock(const BlockChange &change, Selection &select = selectLevels);
    void applyMode(char mode, const QString &value, const QString &increment);
    void applyRange(const QString &choice);

    LevelEditor &m_editor;
    QCheckBox *m_single = nullptr;
    QLineEdit *m_from = nullptr, *m_to = nullptr;
};

} // namespace waveform
