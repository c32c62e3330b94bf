#pragma once

#include "platform/result.h"

#include <QDate>
#include <QStringList>

#include <array>
#include <vector>

// What the operator chooses in the main window, as Calibrate.ini and, in a service installation,
// CalibrateCS.ini keep it. Numbers that people type stay texts; `numberIn` reads them.
namespace calibration {

// With a point or a comma.
std::optional<double> numberIn(const QString &text);

inline constexpr int shuntCount = 8, extShuntCount = 3, rangeCount = 4;

struct ChannelOptions { // [Channel Settings Options]
    int controlMode = 0;
    int controlType = 0;
    int range = 0; // the index in the list that begins with range 4
    int onSetReset = 0;
};

struct CalibrateOptions {
    int type = 0, input = 0, task = 0;
    bool chargeMode = false, dischargeMode = false;
    std::array<bool, rangeCount> ranges{}; // range 1 first
    bool groupChannels = false, allChannels = false, singleChannel = false;
};

struct CalibrationPoints {                     // in percent
    std::array<QString, rangeCount> high, low; // range 1 first
    QString voltageHigh, voltageLow;
    QString eccElcHigh, eccElcLow;
};

struct VerificationPoints {
    struct Points {
        QString high, mid, low;
        int valueType = 0; // 0 percent of full scale, 1 the unit itself
    };
    struct Criteria {
        QString limit = "0.02"; // percent
        int type = 0;           // 0 of full scale, 1 of the set point, 2 of the reading
    };
    std::array<Points, rangeCount> ranges; // range 1 first
    Points voltage;
    bool displayVoltage = false;
    Criteria current, voltageCriteria;
    bool showPostCal = false;
};

struct OperatorPrompts {
    bool channelChange = false, rangeChange = false, meterModeChange = false, modeChange = false;
    bool typeChange = false, calibrationStart = false, currentOn = false, autocalibratorStartIndex = false;
    bool meterPolarity = true;
    bool meterToLocal = false;
    int retries = 3;
    int currentMeasureDelay = 200; // ms
    bool warnOfDefaults = false;
};

enum class MeterModel { None, HP34401A, HP34410A, KS34465A, KS34470A, FL8846A };

struct MeterSettings {
    MeterModel model = MeterModel::None;
    QString NPLC = "1"; // only in a service installation
    bool highZ = true;
    QString IP = "192.168.127.215";
    QString serialNumber, calibrationDue, comment;
    // At 100 mV, 1 V, 10 V, 100 V and 1 kV, and the index of its unit: nV, uV, mV, V.
    std::array<QString, 5> uncertainties;
    std::array<int, 5> uncertaintyUnits{1, 1, 1, 1, 1};
};

struct Shunt {
    QString Value, VOffset, ShuntPwr, SerialNr, CalDue, Unc;
    QString location;   // of the modular auto-calibrator's module
    int readsShunt = 1; // 0 the current, 1 the shunt
};

enum class Equipment { None, AutoCalibrator, ModularAutoCalibrator, AutoVSource };

struct EquipmentSettings {
    std::array<Shunt, shuntCount> shunts;
    std::array<Shunt, extShuntCount> ExtShunts;
    int extShuntUsed = 0;      // from 1
    bool usesExtShunt = false; // not restored
    Equipment equipment = Equipment::None;
    QString TVK_IPAddr = "192.168.127.15"; // of the modular auto-calibrator
    QString VSource_IPAddr = "192.168.127.16";
    bool noDischargeSupply = false;
    bool optimizedForVSource = false;
    bool AutoDownloadEnabled = false;
    struct Points {
        double high, low;
    };
    std::array<Points, 4> ShuntCalPoints{{{0.0005, 0.000025}, {0.01, 0.002}, {0.45, 0.01}, {2.0, 0.1}}};
};

struct AuxiliaryOptions {
    int toCalibrate = 0; // 0 single, 1 group, 2 panel
    int task = 1;
    bool verifyBefore = true;
};

struct ReportSettings {
    QString equipmentType, unitSerialNumber, unitJobNumber, unitLocation, calibrationDate, recalibrationDate;
    QString certificateNumber, referenceNumber, contact, customer, address1, address2;
    QString serviceEngineer;
    struct TestEquipment {
        QString description, model, serialNumber, calDueDate, certificateNumber;
        bool operator==(const TestEquipment &) const = default;
    };
    std::vector<TestEquipment> testEquipment{{}};
    QString accreditationNumber, calibrationEntity;
    QString labTemperature;
    int labTemperatureUnit = 0;                                                  // 1 for °F
    QString tempCoefficient = "20", thermalEMF = "10", ambientTemperature = "5"; // uncertainties
};

struct Settings {
    ChannelOptions channel;
    CalibrateOptions calibrate;
    CalibrationPoints calibration;
    VerificationPoints verification;
    OperatorPrompts prompts;
    MeterSettings meter;
    QString operatorName, operatorID, operatorComment;
    QDate operatorDate;
    EquipmentSettings equipment;
    AuxiliaryOptions auxiliary;
    ReportSettings report;

    Settings();
};

// The presence of CalibrateCS.ini marks one.
bool isServiceInstallation(const QString &systemFolder);

struct LoadedSettings {
    Settings settings;
    QStringList notes; // for the operator: what was repaired, or couldn't be read
};
// Each file that exists. What is in neither has its default.
LoadedSettings loadSettings(const QString &systemFolder);

// What a window begins with, whatever is stored, on the system types that need it.
void beginSettings(int systemType, Settings &settings);
inline constexpr int shortestCurrentDelay = 1000; // ms, on system type 3

// Both files where there are both, each as a whole; keys that we don't know survive. A file that can't be
// read is not written.
Result<void> saveSettings(const QString &systemFolder, const Settings &settings);

} // namespace calibration
