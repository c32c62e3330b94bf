#pragma once

#include "chamber/core/host.h"
#include "chamber/core/stepped/settings.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QSpinBox>

class QCheckBox;
class QComboBox;

namespace chamber {

// Edits a copy of the settings file. The driver goes on with what it had when the program started.
class SettingsPage : public QWidget
{
    Q_OBJECT

public:
    SettingsPage(stepped::Type type, Host &host);

    void load();

Q_SIGNALS:
    void saved();

private:
    struct Port {
        int number;
        QString chambers;
    };

    bool isSerial() const { return m_type == stepped::Serial; }
    stepped::ChamberSettings &shown() { return m_settings.chambers.at(CHEdit->value() - 1); }
    QWidget *makeGeneral();
    QWidget *makeChamber();
    QWidget *makePorts();

    // Each shows a value of the settings and stores what the operator makes of it.
    template<typename Get>
    QSpinBox *number(const QString &name, int min, int max, Get get);
    template<typename Get>
    QCheckBox *flag(const QString &name, const QString &caption, Get get);
    template<typename Get>
    QComboBox *oneOf(const QString &name, std::span<const int> values, Get get);

    void refresh(int chamber);
    void showChamber();
    void showPorts();
    void addChamber();
    void removeChamber();
    QStringList wrongPorts() const;
    bool requireStartSetPoints(); // or shows the chamber without one
    void save();

    stepped::Type m_type;
    Host &m_host;
    stepped::Settings m_settings;
    std::vector<std::function<void()>> m_showGeneral, m_showChamber;
    std::vector<std::function<void()>> *m_shows = &m_showGeneral; // of the fields that are being made
    std::vector<Port> m_ports;

    QLineEdit *CEdit;
    QSpinBox *CHEdit;
    widgets::NumberField *SoSEdit;
    QWidget *m_chamber;
    widgets::TableModel *m_grid = nullptr;
    QPushButton *AddBtn, *RemBtn;
};

} // namespace chamber
