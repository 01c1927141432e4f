#include "gnss/quality/IndependentCycles.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <random>
#include <set>

using JqAlgorithm::Gnss::Cycle;
using JqAlgorithm::Gnss::FindIndependentCycles;

namespace {

using Graph = std::vector<std::vector<int>>;

void Join(Graph& graph, int a, int b)
{
    graph[a].push_back(b);
    graph[b].push_back(a);
}

/// Of the cycles as sums modulo two of their sides.
std::size_t Rank(const std::vector<Cycle>& cycles)
{
    using Side = std::pair<int, int>;
    std::map<Side, std::set<Side>> rows; // by their largest side
    for (const Cycle& cycle : cycles) {
        std::set<Side> row;
        for (std::size_t k = 0; k < cycle.size(); ++k)
            row.insert(std::minmax(cycle[k], cycle[(k + 1) % cycle.size()]));
        while (!row.empty() && rows.contains(*row.rbegin())) {
            std::set<Side> sum;
            const auto& other = rows[*row.rbegin()];
            std::ranges::set_symmetric_difference(row, other, std::inserter(sum, sum.end()));
            row = sum;
        }
        if (!row.empty())
            rows[*row.rbegin()] = row;
    }
    return rows.size();
}

} // namespace

TEST(IndependentCycles, SpanEveryCycleOfAGraph)
{
    std::mt19937 random(1);
    for (int trial = 0; trial < 100; ++trial) {
        constexpr int points = 14;
        Graph graph(points);
        int sides = 0;
        std::vector<int> group(points);
        std::iota(group.begin(), group.end(), 0);
        for (int a = 0; a < points; ++a) {
            for (int b = a + 1; b < points; ++b) {
                if (int(random() % 100) >= 5 + trial / 2)
                    continue;
                Join(graph, a, b);
                ++sides;
                std::ranges::replace(group, int(group[b]), int(group[a]));
            }
        }
        std::vector<int> order(points);
        std::iota(order.begin(), order.end(), 0);
        std::ranges::shuffle(order, random);
        const auto cycles = FindIndependentCycles(graph, order, {});
        const std::size_t needed =
            sides - points + std::set<int>(group.begin(), group.end()).size();
        EXPECT_EQ(cycles.size(), needed);
        EXPECT_EQ(Rank(cycles), needed);
    }
}

TEST(IndependentCycles, AreTheShortestOnes)
{
    const struct {
        const char* name;
        int rows, columns;
        bool diagonals;
        std::size_t sides;
    } cases[] = {
        {"ring", 1, 9, false, 9}, {"squares", 5, 7, false, 4}, {"triangles", 5, 7, true, 3}};
    for (const auto& c : cases) {
        Graph graph(c.rows * c.columns);
        for (int i = 0; i < c.rows * c.columns; ++i) {
            const bool hasEast = i % c.columns + 1 < c.columns;
            const bool hasNorth = i + c.columns < c.rows * c.columns;
            if (hasEast)
                Join(graph, i, i + 1);
            if (hasNorth)
                Join(graph, i, i + c.columns);
            if (hasEast && hasNorth && c.diagonals)
                Join(graph, i, i + c.columns + 1);
        }
        if (c.rows == 1)
            Join(graph, 0, c.columns - 1);
        for (auto& neighbours : graph)
            std::ranges::sort(neighbours);
        std::vector<int> order(graph.size());
        std::iota(order.begin(), order.end(), 0);
        for (const Cycle& cycle : FindIndependentCycles(graph, order, {}))
            EXPECT_EQ(cycle.size(), c.sides) << c.name;
        const auto isOther = [](int from, int to) { return from != 0 || to != 1; };
        EXPECT_EQ(JqAlgorithm::Gnss::ShortestCycleThrough(graph, 0, 1, isOther, 12, {}), c.sides)
            << c.name;
        EXPECT_EQ(JqAlgorithm::Gnss::ShortestCycleThrough(graph, 0, 1, isOther, 2, {}), 3u)
            << c.name;
    }
}
