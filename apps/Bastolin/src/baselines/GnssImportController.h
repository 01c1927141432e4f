#pragma once

#include "window/GnssContext.h"

#include <QPointer>

#include <future>

namespace DuVazuVa {

class GnssImportProgressDialog;

/// Brings outside data into the project. Observation files are read into a copy by the main job,
/// so a failure or a cancel leaves the open project as it was; result files are read at once.
class GnssImportController : public QObject {
    Q_OBJECT
public:
    using Importer = std::function<decltype(JqService::GnssProcessingService::Import)>;

    explicit GnssImportController(GnssContext& context);

    /// `mode` as for `GnssProcessingService::Import`.
    void importObservationPaths(const QStringList& paths, const std::string& mode);
    bool importResultPath(const QString& path, bool controlPoints);

    /// A stand-in for the step that needs the worker program.
    void setImporter(Importer importer) { m_importer = std::move(importer); }

private:
    struct Outcome {
        JqDomain::Gnss::Project project = {};
        std::string message = {};
        std::vector<std::string> leftOut = {}; // see `GnssProcessingService::Import`
        bool imported = false;
        bool saved = false;
    };

    void importObservations(const std::string& mode);
    void importResultFile(bool controlPoints);
    /// Asks when the file has other numbers for known points or baselines.
    bool mayCorrect(const QString& path, bool controlPoints);
    void cancel();

    // On the job's threads.
    Outcome runImport(const Importer& importer, JqDomain::Gnss::Project project,
                      const std::vector<std::string>& paths, const std::string& mode,
                      const JqShared::JobControl& control);
    double waitForDate(const std::string& path, const std::string& message,
                       const JqShared::JobControl& control);

    void askForDate(const QString& path, const QString& message,
                    const std::shared_ptr<std::promise<double>>& answer);
    void onFinished(Outcome outcome, std::uint64_t revision);
    QString takeOver(Outcome outcome, std::uint64_t revision);
    void showRemarks(const QString& error, const QStringList& leftOut, const QStringList& notes);

    GnssContext& m_context;
    GnssStateController& m_state;
    Importer m_importer = JqService::GnssProcessingService::Import;
    QPointer<GnssImportProgressDialog> m_dialog;
};

} // namespace DuVazuVa
