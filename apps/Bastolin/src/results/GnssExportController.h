#pragma once

#include "window/GnssContext.h"

namespace DuVazuVa {

/// Asks where a result or the worked example shall go, and writes it. The folder is remembered
/// only once that has succeeded.
class GnssExportController : public QObject {
public:
    explicit GnssExportController(GnssContext& context);

    /// The one that the state has chosen.
    void exportComparison();

private:
    /// Takes the project and the path, and returns the error text. Runs on another thread.
    using Write =
        std::function<std::string(const JqWorkflow::GnssProjectController&, const std::string&)>;

    /// Settles what the user is typing first, since that can outdate a result. Shows the refusal,
    /// before a file is asked for.
    bool hasCurrent(const std::function<bool()>& isCurrent);
    bool mayLeaveOutPoints(const QString& title, JqWorkflow::CoordinateExportKind kind);
    /// Asks when what leaves isn't what somebody gave for a control point.
    bool mayDifferFromKnown(const QString& title);

    void exportReport();
    void exportCoordinates(JqWorkflow::CoordinateExportKind kind);
    void exportOnePointOneDirection();
    void generateExampleData();

    /// Both return the chosen path; nothing after a cancel or an error, which they show.
    QString saveFile(const QString& title, const QString& name, const QString& filter,
                     const Write& write);
    QString saveInFolder(const QString& title, const QString& key, const Write& write);
    QString writeTo(const QString& path, const QString& key, const Write& write);

    GnssContext& m_context;
    GnssStateController& m_state;
};

} // namespace DuVazuVa
