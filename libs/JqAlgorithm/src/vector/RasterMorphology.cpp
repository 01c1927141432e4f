#include "vector/RasterMorphology.h"

#include "jobs/ParallelFor.h"

#include <array>

namespace JqAlgorithm {
namespace {

using JqShared::CancelCallback;

/// Lines are filtered side by side, which suits both the cache and the vector unit.
constexpr int Lanes = 16;
template <class Cell>
using Bundle = std::array<Cell, Lanes>;

constexpr auto Smaller = [](auto a, auto b) { return b < a ? b : a; };
constexpr auto Larger = [](auto a, auto b) { return a < b ? b : a; };

/// Van Herk's running extreme. `line` is padded by the radius at both ends; afterwards line[i]
/// holds the extreme of the window that began at i.
template <class Cell, class Pick>
void SlideWindow(std::vector<Bundle<Cell>>& line, std::size_t window, Pick pick)
{
    const auto combine = [pick](Bundle<Cell> a, const Bundle<Cell>& b) {
        for (int lane = 0; lane < Lanes; ++lane)
            a[lane] = pick(a[lane], b[lane]);
        return a;
    };
    for (std::size_t block = 0; block + window <= line.size(); block += window) {
        const std::size_t last = block + window - 1;
        for (std::size_t i = last; i-- > block;)
            line[i] = combine(line[i], line[i + 1]);
        Bundle<Cell> beyond = line[last];
        for (std::size_t i = 1; i < window && last + i < line.size(); ++i) {
            beyond = combine(beyond, line[last + i]);
            line[block + i] = combine(line[block + i], beyond);
        }
    }
}

struct Lines {
    int count, length;
    std::size_t lineStep, cellStep;
};

template <class Cell, class Pick>
void FilterLines(Cell* cells, Lines lines, int radius, Pick pick, const CancelCallback& canceled)
{
    const std::size_t pad = std::min(radius, lines.length);
    const unsigned threads = JqShared::HardwareThreads();
    std::vector<std::vector<Bundle<Cell>>> buffers(threads);
    JqShared::ParallelFor(
        (lines.count - 1) / Lanes + 1, threads, [&](std::size_t job, unsigned worker) {
            if (worker == 0)
                JqShared::ThrowIfCanceled(canceled);
            Cell* first = cells + job * Lanes * lines.lineStep;
            const int lanes = std::min<int>(Lanes, lines.count - job * Lanes);
            auto& line = buffers[worker];
            line.resize(lines.length + 2 * pad);
            for (int i = 0; i < lines.length; ++i)
                for (int lane = 0; lane < lanes; ++lane)
                    line[pad + i][lane] = first[i * lines.cellStep + lane * lines.lineStep];
            // Repeating the edge changes no extreme, so it clips the window.
            std::fill_n(line.begin(), pad, line[pad]);
            std::fill_n(line.rbegin(), pad, line.rbegin()[pad]);
            SlideWindow(line, 2 * pad + 1, pick);
            for (int i = 0; i < lines.length; ++i)
                for (int lane = 0; lane < lanes; ++lane)
                    first[i * lines.cellStep + lane * lines.lineStep] = line[i][lane];
        });
}

template <class Cell, class Pick>
void Filter(Grid<Cell>& grid, int radius, Pick pick, const CancelCallback& canceled)
{
    const std::size_t width = grid.width;
    FilterLines(grid.cells.data(), {grid.height, grid.width, width, 1}, radius, pick, canceled);
    FilterLines(grid.cells.data(), {grid.width, grid.height, 1, width}, radius, pick, canceled);
}

/// Provisional labels. The root of a set is its smallest label.
class LabelSets {
public:
    int Add() { return m_parents.emplace_back(m_parents.size()); }

    int Unite(int a, int b)
    {
        const auto [root, other] = std::minmax({Root(a), Root(b)});
        return m_parents[other] = root;
    }

    /// The final number of each label.
    std::vector<int> Number(int& count)
    {
        std::vector<int> numbers(m_parents.size());
        for (int label = 1; label < std::ssize(numbers); ++label)
            numbers[label] = Root(label) == label ? ++count : numbers[Root(label)];
        return numbers;
    }

private:
    int Root(int label)
    {
        while (m_parents[label] != label)
            label = m_parents[label] = m_parents[m_parents[label]];
        return label;
    }

    std::vector<int> m_parents{0};
};

/// `ring` holds the offsets of the neighbours, clockwise from north. The published method also
/// takes cells with two neighbours, and slanting lines of two cells with them.
bool CanThin(const std::uint8_t* cell, const std::array<int, 8>& ring, int phase)
{
    int set = 0, rises = 0;
    for (int i = 0; i < 8; ++i) {
        set += cell[ring[i]];
        rises += !cell[ring[i]] && cell[ring[(i + 1) % 8]];
    }
    const bool north = cell[ring[0]], east = cell[ring[2]], south = cell[ring[4]],
               west = cell[ring[6]];
    const bool held =
        phase == 0 ? east && south && (north || west) : north && west && (east || south);
    return set >= 3 && set <= 6 && rises == 1 && !held;
}

} // namespace

void MinFilter(HeightGrid& grid, int radius, const CancelCallback& canceled)
{
    Filter(grid, radius, Smaller, canceled);
}

void MaxFilter(HeightGrid& grid, int radius, const CancelCallback& canceled)
{
    Filter(grid, radius, Larger, canceled);
}

void BinaryErode(MaskGrid& mask, int radius, const CancelCallback& canceled)
{
    Filter(mask, radius, Smaller, canceled);
}

void BinaryOpen(MaskGrid& mask, int radius, const CancelCallback& canceled)
{
    BinaryErode(mask, radius, canceled);
    Filter(mask, radius, Larger, canceled);
}

LabelRuns LabelComponents(const MaskGrid& mask, Neighbours neighbours,
                          const CancelCallback& canceled)
{
    LabelRuns result{mask.width, mask.height};
    std::vector<LabelRun>& runs = result.runs;
    LabelSets sets;
    const int width = mask.width, touching = neighbours == Neighbours::Eight ? 0 : 1;
    std::size_t above = 0; // the first run of the row above that may touch the next one
    for (int y = 0; y < mask.height; ++y) {
        JqShared::ThrowIfCanceled(canceled);
        const std::size_t row = runs.size();
        const auto end = mask.cells.begin() + std::size_t(y + 1) * width;
        for (auto cell = end - width; (cell = std::find(cell, end, 1)) != end;) {
            const int begin = cell - mask.cells.begin();
            cell = std::find(cell, end, 0);
            LabelRun run{begin, int(cell - mask.cells.begin()), 0};
            while (above < row && runs[above].end - run.begin + width < touching)
                ++above;
            for (std::size_t i = above; i < row && run.end - runs[i].begin - width >= touching; ++i)
                run.label = run.label ? sets.Unite(run.label, runs[i].label) : runs[i].label;
            if (!run.label)
                run.label = sets.Add();
            runs.push_back(run);
        }
        above = row;
    }
    const auto numbers = sets.Number(result.count);
    for (LabelRun& run : runs)
        run.label = numbers[run.label];
    return result;
}

void ThinZhangSuen(MaskGrid& mask, const CancelCallback& canceled)
{
    const int w = mask.width;
    const std::array<int, 8> ring{-w, 1 - w, 1, w + 1, w, w - 1, -1, -w - 1};

    // Only a cell whose neighbourhood has changed can get another verdict, so the work follows the
    // shrinking rim. Bit n of `listed` says that a cell waits for phase n.
    std::array<std::vector<int>, 2> waiting;
    MaskGrid listed(w, mask.height, 0, canceled);
    const auto enlist = [&](int index) {
        const int x = index % w;
        if (!mask[index] || x == 0 || x == w - 1 || index < w || index >= mask.size() - w)
            return;
        for (int phase : {0, 1})
            if (!(listed[index] & 1 << phase))
                waiting[phase].push_back(index);
        listed[index] = 3;
    };
    mask.ForEach(canceled, [&](int, int, int index) {
        if (mask[index])
            mask.ForNeighbours(index, [&](int other) {
                if (!mask[other])
                    enlist(index);
            });
    });

    for (int phase = 0; !waiting[0].empty() || !waiting[1].empty(); phase ^= 1) {
        JqShared::ThrowIfCanceled(canceled);
        std::vector<int> doomed;
        for (const int index : waiting[phase]) {
            listed[index] &= ~(1 << phase);
            if (mask[index] && CanThin(&mask[index], ring, phase))
                doomed.push_back(index);
        }
        waiting[phase].clear();
        for (const int index : doomed)
            mask[index] = 0;
        for (const int index : doomed)
            for (const int offset : ring)
                enlist(index + offset);
    }
}

} // namespace JqAlgorithm
