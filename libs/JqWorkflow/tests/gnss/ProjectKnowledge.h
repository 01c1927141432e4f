#pragma once

#include "gnss/AntennaHeights.h"
#include "gnss/BaselineTaskRecords.h"
#include "gnss/VisitedSites.h"

#include <cmath>
#include <memory>
#include <optional>
#include <set>

/// What a surveyor knows of a project, and what follows from that.
struct ProjectKnowledge {
    using BaselineTask = JqDomain::Gnss::BaselineTask;
    using Triple = JqDomain::Gnss::Triple;

    struct File {
        std::shared_ptr<VisitedSites::Recording> recording; // as it lies on the disk now
        std::string station;
        double height; // as it was entered
        std::optional<std::pair<JqService::Gnss::AntennaHeightMethod, double>> taped = {};

        /// After an import, which reads the header as it is now.
        void followHeader()
        {
            if (!taped)
                height = recording->inHeader;
        }
    };
    /// What a baseline is solved without, of one satellite.
    struct LeftOut {
        bool wholly = false;
        std::array<bool, 4> quarters{}; // of the baseline's time
        void edit(const std::string& action, std::size_t quarter)
        {
            if (action == "disable" || action == "enable") {
                wholly = action == "disable";
            } else if (action == "keep-only") {
                *this = {.quarters = {true, true, true, true}};
                quarters[quarter] = false;
            } else {
                quarters[quarter] = action == "exclude";
            }
        }
        int count() const { return wholly ? 4 : int(std::ranges::count(quarters, true)); }
        bool operator==(const LeftOut&) const = default;
    };

    std::map<std::string, File> files; // by id
    std::map<std::string, std::vector<VisitedSites::RecordPoint>> rovers;
    std::map<std::string, VisitedSites::ImportedBaseline> imported;
    std::map<std::string, std::map<std::string, LeftOut>> leftOut; // by ends and satellite
    std::map<std::string, bool> switched;                          // by ends
    std::set<std::string> deleted;
    std::set<std::string> solved; // when it was saved
    std::map<std::string, Triple> controls;

    /// A task's name follows those of its stations.
    static std::string endsOf(const BaselineTask& task)
    {
        return task.fromFile + task.toFile + std::to_string(task.recordIndex);
    }

    VisitedSites::Stay stayOf(const std::string& file, int recordIndex) const
    {
        if (const auto rover = rovers.find(file); rover != rovers.end())
            return rover->second.at(recordIndex - 1);
        const auto& [recording, station, height, taped] = files.at(file);
        return {recording->site, VisitedSites::StartOfSession(recording->session), 3600,
                recording->height, height};
    }

    /// Between the marks, as the solver gives it for these antenna heights and without so many
    /// quarters of satellites.
    Triple vectorOf(const BaselineTask& task, double fromHeight, double toHeight,
                    double quarters) const
    {
        using namespace VisitedSites;
        const Stay from = stayOf(task.fromFile, 0), to = stayOf(task.toFile, task.recordIndex);
        const double noise = 2e-4 * std::sin(from.site + 7. * to.site + to.start);
        return PlaceOf(to.site) + (to.truth - toHeight) * UpAt(to.site) - PlaceOf(from.site) -
               (from.truth - fromHeight) * UpAt(from.site) +
               Triple{noise, -noise, noise + 4e-4 * quarters};
    }
    Triple vectorOf(const BaselineTask& task) const
    {
        return vectorOf(task, stayOf(task.fromFile, 0).height,
                        stayOf(task.toFile, task.recordIndex).height, quartersWithout(task));
    }
    int quartersWithout(const BaselineTask& task) const
    {
        int count = 0;
        if (const auto satellites = leftOut.find(endsOf(task)); satellites != leftOut.end())
            for (const auto& [satellite, periods] : satellites->second)
                count += periods.count();
        return count;
    }

    /// Where the base of a record point is taken to stand.
    Triple baseOf(const BaselineTask& task) const
    {
        const File& base = files.at(task.fromFile);
        const auto control = controls.find(base.station);
        return control == controls.end() ? base.recording->approximatePlace() : control->second;
    }

    std::string nameOf(int site) const
    {
        for (const auto& [id, file] : files)
            if (file.recording->site == site)
                return file.station;
        return {};
    }

    bool heightsAreRight() const
    {
        return std::ranges::all_of(files, [](const auto& entry) {
            return std::abs(entry.second.height - entry.second.recording->height) <= 2e-4;
        });
    }

    std::map<std::string, Triple> placesByName() const
    {
        using namespace VisitedSites;
        std::map<std::string, Triple> places;
        for (const auto& [id, baseline] : imported) {
            places[baseline.fromName] = PlaceOf(baseline.from);
            places[baseline.toName] = PlaceOf(baseline.to);
        }
        for (const auto& [id, file] : files)
            places[file.station] = PlaceOf(file.recording->site);
        for (const auto& [id, points] : rovers)
            for (const RecordPoint& point : points) // a wrong height moves it alone
                places[point.name] =
                    PlaceOf(point.site) + (point.truth - point.height) * UpAt(point.site);
        return places;
    }
};
