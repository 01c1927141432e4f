#pragma once

#include "merge/MergeCommon.h"

#include <span>

// Whose ground a point lies on. Polygons decide only in cells of 2 m in which several flights have
// points, so that no hole is cut where nobody could fill it.
namespace DeVozIO {

/// The distinct keys of cells, ascending.
using CoverageCells = std::vector<std::uint64_t>;

CoverageCells ReadCoverageCells(const std::string& cloudPath, MergePass& pass);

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
    RuntimeSeamModel(const std::vector<Shape>& polygons, const std::vector<CoverageCells>& cells,
                     const JqShared::CancelCallback& canceled);

    /// A spanning forest of the sources that share cells.
    const std::vector<Seam>& Seams() const { return m_seams; }
    std::size_t GroupCount() const { return m_parity.size() - m_seams.size(); }
    /// Differs across every seam.
    bool IsOdd(int source) const { return m_parity[source] == 1; }

    /// The first source of the cell whose polygon holds the point; without one, `source`.
    int FindOwningSource(int source, EastNorth point);
    /// Square metres of shared cells, of those asked for so far, that touch no polygon: there every
    /// source has kept its points.
    double UnclaimedArea() const;

private:
    static constexpr int Nobody = -1, Mixed = -2, NotAsked = -3;

    struct Claim {
        std::uint64_t cell = 0;
        int source = 0;
        int cellOwner = NotAsked; // kept in the first claim of a cell
    };

    void Walk(int source, int parity);
    int OwnerOfWholeCell() const;

    std::vector<PreparedShape> m_polygons;
    std::vector<Seam> m_seams;
    std::vector<int> m_parity;
    std::vector<Claim> m_contested; // by cell, then source
    std::optional<std::uint64_t> m_lastCell;
    std::span<Claim> m_lastClaims;
};

} // namespace DeVozIO
