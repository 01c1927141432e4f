#pragma once

#include <QDialog>

#include <memory>

namespace DuVazuVa {

class GnssStateController;

/// Name, reference factor, baseline limits, standard and grade. "确定" hands them to the project,
/// and closes only if that takes them; the caller then refreshes. A number that the user leaves
/// alone keeps all its digits.
class GnssProjectSettingsDialog : public QDialog {
    Q_OBJECT
public:
    GnssProjectSettingsDialog(GnssStateController& state, QWidget* parent);
    ~GnssProjectSettingsDialog() override;

    void accept() override;

private:
    void fillStandards();
    /// An empty code stands for the standard's default.
    void fillGrades(const std::string& preferredCode);
    void fillLimits();

    struct Impl;
    GnssStateController& m_state;
    std::unique_ptr<Impl> m;
};

} // namespace DuVazuVa
