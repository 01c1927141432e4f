#pragma once

#include "LasHeader.h"
#include "merge/MergeCommon.h"

#include <span>

// Whose ground a point lies on. Polygons decide only in cells of 2 m in which several flights have
// points, so that no hole is cut where nobody could fill it. There every place has one owner.
// Clouds whose points lie farther apart get wider cells, or few would hold points of two flights.
namespace DeVozIO {

/// The distinct keys of cells, ascending.
using CoverageCells = std::vector<std::uint64_t>;

/// Gives the header the points' own extent and kind of GPS time on the way; it may have stated
/// others.
CoverageCells ReadCoverageCells(const std::string& cloudPath, Las::Header& header, MergePass& pass);

/// For one thread.
class RuntimeSeamModel {
public:
    struct Seam {
        int a = 0; // the lower index
        int b = 0;
        EastNorth sharedPlace;
        std::size_t sharedCells = 0;
        double distance = 0;
    };

    /// One polygon and one list for each source. Throws.
    RuntimeSeamModel(const std::vector<Shape>& polygons, std::vector<CoverageCells> cells,
                     const JqShared::CancelCallback& canceled);

    /// A spanning forest of the sources that share cells.
    const std::vector<Seam>& Seams() const { return m_seams; }
    std::size_t GroupCount() const { return m_parity.size() - m_seams.size(); }
    /// Differs across every seam.
    bool IsOdd(int source) const { return m_parity[source] == 1; }

    /// Of the sources with points in the cell, the first whose polygon holds the point, or else the
    /// one whose polygon is nearest. `source` where nobody else has points.
    int FindOwningSource(int source, EastNorth point);
    /// Of the point that was asked for last.
    void NoteHeight(int source, double height);
    /// How much higher the seam's second source lies than its first where they share ground: the
    /// middle of all cells. 0 for a few cells.
    double StepAt(const Seam& seam) const;

private:
    static constexpr int Nobody = -1, Mixed = -2;

    struct Claim {
        std::uint64_t cell = 0;
        int source = 0;
        int cellOwner = Nobody; // once it is known, in the first claim of a cell
        std::uint32_t pointCount = 0;
        float meanHeight = 0; // the lowest would depend on the density, on a slope
    };

    void Walk(int source, int parity);
    int OwnerOfWholeCell();
    int NearestClaimant(const Shape& place) const;

    double m_cellWidth;
    std::vector<PreparedShape> m_polygons;
    std::vector<Seam> m_seams;
    std::vector<int> m_parity;
    std::vector<Claim> m_contested; // by cell, then source
    std::optional<std::uint64_t> m_lastCell;
    std::span<Claim> m_lastClaims;
};

} // namespace DeVozIO
