#include <QApplication>
#include <QFile>
#include <QGenericPlugin>
#include <QTabBar>
#include <QTimer>
#include <QWindow>
#include <ctime>
#include <sys/resource.h>

/// Measures a built program from inside. Qt loads it for QT_QPA_GENERIC_PLUGINS=observer. It opens
/// the tab named JQ_OBSERVER_VIEW, appends start time, memory and load at rest to the file
/// JQ_OBSERVER_LOG, a name and a number a line, and ends the program.
class ObserverPlugin final : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "observer.json")

public:
    QObject* create(const QString&, const QString&) override
    {
        auto* timer = new QTimer;
        connect(timer, &QTimer::timeout, this, [this, timer] {
            if (!shownWindow())
                return;
            delete timer;
            // What is left to do before the first click is answered comes first.
            QTimer::singleShot(0, this, &ObserverPlugin::noteStart);
        });
        timer->start(1);
        return timer;
    }

private:
    static constexpr int SettleMs = 15'000, RestMs = 60'000;

    static QWidget* shownWindow()
    {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->windowHandle() &&
                widget->windowHandle()->isExposed())
                return widget;
        return nullptr;
    }

    /// Of all threads.
    static double cpuMs() { return 1000.0 * double(std::clock()) / CLOCKS_PER_SEC; }

    static void note(const char* name, double value)
    {
        QFile log(qEnvironmentVariable("JQ_OBSERVER_LOG"));
        if (log.open(QIODevice::Append))
            log.write(QByteArray(name) + ' ' + QByteArray::number(value) + '\n');
    }

    void noteStart()
    {
        note("start_ms", double(QDateTime::currentMSecsSinceEpoch()) -
                             qEnvironmentVariable("JQ_OBSERVER_STARTED_MS").toDouble());
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        note("MB", double(usage.ru_maxrss) / 1024);
        const QString view = qEnvironmentVariable("JQ_OBSERVER_VIEW");
        for (QTabBar* tabs : shownWindow()->findChildren<QTabBar*>())
            for (int i = 0; i < tabs->count(); ++i)
                if (tabs->tabText(i) == view)
                    tabs->setCurrentIndex(i);
        measureRest("cores", [this] {
            if (QWidget* window = shownWindow()) // a launcher's may have gone
                window->showMinimized();
            measureRest("minimised_cores", [] { QCoreApplication::exit(); });
        });
    }

    void measureRest(const char* name, const std::function<void()>& next)
    {
        QTimer::singleShot(SettleMs, this, [=, this] {
            QTimer::singleShot(RestMs, this, [=, before = cpuMs()] {
                note(name, (cpuMs() - before) / RestMs);
                next();
            });
        });
    }
};

#include "ObserverPlugin.moc"
