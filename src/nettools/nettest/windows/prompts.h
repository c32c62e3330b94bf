#pragma once

#include <QString>

#include <optional>

class QWidget;

// Requests whose values the user is asked for. Nothing when a question was cancelled or an answer refused.
namespace nettest {

using Asked = std::optional<QByteArray>;

Asked askLogIn();
Asked askProcedureExists();
Asked askFileExists();
Asked askGlobalFlags(bool isNextGen);
Asked askSelection();
Asked askStartTest(QWidget *parent);
Asked askCheckStart(QWidget *parent, int channel);
Asked askStartRegime(QWidget *parent, int channel);
Asked askVariable(int channel);
Asked askSafetyLimits(int channel); // for its agreement to fixed ones
Asked askStartData(int channel);

// Without folder and extension.
std::optional<QString> chooseProcedure(QWidget *parent);
std::optional<QString> chooseRegime(QWidget *parent);
std::optional<QString> askTestName(const QString &proposal = "Random");
// Cancelling gives the proposal.
std::optional<int> askWholeNumber(const QString &title, const QString &prompt, const QString &proposal);

std::optional<float> typedSingle(const QString &text);

} // namespace nettest
