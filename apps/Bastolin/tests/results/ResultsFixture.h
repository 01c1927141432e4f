#pragma once

#include "GnssWindowFixture.h"

namespace JqTest {

class ResultsFixture : public GnssWindowFixture {
protected:
    using ControlPointUse = JqDomain::Gnss::ControlPointUse;

    /// Nine points on a configured plane; the four corners are control points with targets.
    static SimulatedNetwork controlledNetwork()
    {
        SimulatedNetwork network;
        network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const char* name : {"P1", "P3", "P7", "P9"})
            network.AddTarget(name);
        return network;
    }

    /// For a project that no file could hold, such as tasks without their observations.
    void showUnsaved(const JqDomain::Gnss::Project& project)
    {
        open();
        ASSERT_TRUE(controller.AcceptOpenedProject({.success = true, .project = project},
                                                   controller.Revision()));
        state.refresh();
    }

    static int rowOf(const GnssDataTable& table, const QString& text, int column = 0)
    {
        for (int row = 0; row < table.rowCount(); ++row)
            if (table.cellText(row, column) == text)
                return row;
        throw std::runtime_error("no row " + text.toStdString());
    }

    static std::string cell(const GnssDataTable& table, const QString& key, int column)
    {
        return table.cellText(rowOf(table, key), column).toStdString();
    }

    static std::string header(const GnssDataTable& table, int column)
    {
        return table.horizontalHeaderItem(column)->text().toStdString();
    }

    static bool isAlert(const GnssDataTable& table, int row, int column)
    {
        return table.cell(row, column)->background().color() == QColor(0xfdeceb);
    }
};

} // namespace JqTest
