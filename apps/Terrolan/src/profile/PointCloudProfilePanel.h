#pragma once

#include "profile/ProfileChartWidget.h"

#include <QWidget>

class QDoubleSpinBox;
class QLabel;
class QProgressBar;
class QPushButton;

namespace Terrolan {

/// The chart below the view, with its buttons, prompt and legend. Measuring is its own affair;
/// all else it asks of its controller.
class PointCloudProfilePanel : public QWidget {
    Q_OBJECT

public:
    struct LegendEntry {
        QString name;
        std::uint16_t colorIndex = 0;
    };

    explicit PointCloudProfilePanel(QWidget* parent = nullptr);

    ProfileChartWidget& chart() const { return *m_chart; }
    QDoubleSpinBox& widthBox() const { return *m_width; }
    QLabel& legend() const { return *m_legend; }

    void setPrompt(const QString& text);
    /// Hidden without entries.
    void setLegend(const std::vector<LegendEntry>& entries);
    void showProgress(int percent);
    void hideProgress();
    void showProfile(const JqDomain::PointCloudProfileResult& result);
    /// No points, no legend, no measuring.
    void clearProfile();

signals:
    void redrawRequested();
    void clearRequested();
    void closeRequested();

private:
    void setPointCloudProfileMeasuring(bool on);
    void allowMeasuring(bool allowed);

    QDoubleSpinBox* m_width;
    QPushButton* m_measure;
    QLabel* m_prompt;
    QProgressBar* m_progress;
    QLabel* m_legend;
    ProfileChartWidget* m_chart;
};

} // namespace Terrolan
