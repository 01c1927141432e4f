#pragma once

class QString;

namespace Terrolan {

struct WorkbenchContext;

/// Opens the coordinate tools. Nothing of them outlives their dialog but the files it has written.
class CoordinateToolController {
public:
    explicit CoordinateToolController(WorkbenchContext& context);

    /// `message` is reported when the dialog has closed.
    void openT47ParameterDialog(int page, const QString& message);

private:
    WorkbenchContext& m_context;
};

} // namespace Terrolan
