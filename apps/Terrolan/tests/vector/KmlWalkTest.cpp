#include "VectorTest.h"
#include "Walk.h"
#include "coordinates/ProjReference.h"
#include "forms/PathField.h"

using namespace Terrolan;
using namespace JqTest;

namespace {

/// A job's place and the plane of its surface model.
struct Client {
    QString name;
    double longitude, latitude;
    int meridian;
    double ownEast = 0, ownNorth = 0; // what the client adds to the plane's coordinates
    bool isLocal = false;
};

const Client Clients[] = {{"标准", 116.4, 39.9, 117},
                          {"带号", 116.4, 39.9, 117, 39e6},
                          {"邻带", 118.55, 31.6, 117},
                          {"邻带带号", 118.55, 31.6, 117, 39e6},
                          {"地方甲", 116.4, 39.9, 117, -440'000, -4'410'000, true},
                          {"地方乙", 118.55, 31.6, 120, -300'000, -3'490'000, true}};

osg::Vec3d PlaceOf(const Client& client)
{
    const Reference toPlane(Reference::FromDegrees + "+step +proj=tmerc +x_0=500000 +lon_0=" +
                            std::to_string(client.meridian) + Reference::Cgcs2000);
    const auto plane = toPlane({client.latitude, client.longitude, 0});
    return {plane.x + client.ownEast, plane.y + client.ownNorth, 0};
}

/// One client's surface models and KML files follow the other's in both map views. A KML file must
/// get the coordinates of the layers that it comes to, and those of its own zone in an empty view.
class KmlDay : public VectorTest, public Walk {
    using enum ViewKind;

public:
    explicit KmlDay(unsigned) : Walk(&answers)
    {
        SetUp();
        context().window.resize(480, 400);
        step("加载 DSM", 5, [this] { loadSurface(anyView()); });
        step("加载 KML", 6, [this] { loadMark(anyView()); });
        step("删除图层", 3, [this] { remove(); });
        step("下一个客户", 4, [this] {
            while (!layers.empty())
                remove();
            client = &Clients[pick(std::size(Clients))];
            note(client->name);
        });
        step("二三维同屏", [this] { run(Command::DualView); });
        step("重新启动", [this] {
            restart();
            context().window.resize(480, 400);
            layers.clear();
            number = 0;
        });
    }
    ~KmlDay() override
    {
        window.reset();
        TearDown();
    }

private:
    struct Layer {
        LayerId id;
        std::optional<osg::Vec3d> mark = {}; // none for a surface
    };

    void TestBody() override {}

    ViewKind anyView() { return oneIn(2) ? Planar : Projected; }

    void loadSurface(ViewKind view)
    {
        const osg::Vec3d centre = PlaceOf(*client);
        const QString path = home.path(client->name + ".tif");
        TestRaster{.width = 40,
                   .height = 40,
                   .bands = 1,
                   .type = GDT_Float32,
                   .geoTransform = {centre.x() - 100, 5, 0, centre.y() + 100, 0, -5},
                   .epsg = (client->ownEast > 0 ? 4488 : 4509) + client->meridian / 3}
            .Write(home.utf8Path(client->name + ".tif"));
        note(client->name + (view == Planar ? " 平面" : " 三维"));
        answers.choose(path);
        run(view == Planar ? Command::PlanarDsm : Command::ProjectedDsm);
        EXPECT_TRUE(waitForLoads());
        const LayerId id{view, LayerKind::Dsm, path};
        if (!std::ranges::count(layers, id, &Layer::id))
            layers.push_back({id});
    }

    bool isEmpty(ViewKind view) const
    {
        return std::ranges::none_of(layers,
                                    [&](const Layer& each) { return each.id.view == view; });
    }

    /// In an empty view the client's own plane isn't known, unless the other one is beside it.
    void loadMark(ViewKind view)
    {
        const bool isDual = context().views.isDualView();
        const ViewKind map = !isDual || !isEmpty(view) ? view : view == Planar ? Projected : Planar;
        const auto surface = std::ranges::find_if(
            layers, [&](const Layer& layer) { return layer.id.view == map && !layer.mark; });
        Client plane = *client;
        if (isEmpty(map))
            plane = {{},
                     client->longitude,
                     client->latitude,
                     3 * int(std::lround(client->longitude / 3))};
        else if (surface == layers.end())
            return; // beside KML files alone, which lie on either plane
        else if (isDual)
            chooseInMenus(layerItem(surface->id), {"缩放至图层位置"});
        note(client->name + (view == Planar ? " 平面" : " 三维"));

        answers.choose(home.write(
            "桩.kml", QString("<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Placemark><Point>"
                              "<coordinates>%1,%2</coordinates></Point></Placemark></kml>")
                          .arg(client->longitude)
                          .arg(client->latitude)
                          .toUtf8()));
        answers.inDialog([&](QDialog& dialog) {
            EXPECT_EQ(showsText(dialog, "推荐："), !plane.isLocal);
            if (!plane.isLocal)
                return press(dialog, "直接采用推荐坐标系");
            editor<RoVuzizUi::PathField>(dialog, "T47 参数：")->setPath(parameters());
            press(dialog, "确定");
        });
        run(view == Planar ? Command::LoadKmlToPlanar : Command::LoadKmlToProjected);
        EXPECT_TRUE(waitForLoads());
        layers.push_back({{view, LayerKind::Kml, QString::number(++number)}, PlaceOf(plane)});
    }

    QString parameters() const
    {
        return home.write("工地.T47", QString("[T47]\nFormatVersion=3\nModel=4\nCentralMeridian="
                                              "\"%1:00:00.00000E\"\n[parameters4]\nCX=%2\nCY=%3\n")
                                          .arg(client->meridian)
                                          .arg(client->ownNorth)
                                          .arg(client->ownEast)
                                          .toUtf8());
    }

    void remove()
    {
        if (layers.empty())
            return;
        const auto layer = layers.begin() + long(pick(layers.size()));
        note(layer->id.toText());
        chooseInMenus(layerItem(layer->id), {"删除"});
        layers.erase(layer);
    }

    void check() override
    {
        const auto& shown = window->controllers().kml.layers();
        for (const Layer& layer : layers) {
            if (!layer.mark)
                continue;
            const auto found = std::ranges::find(shown, layer.id, &KmlLayer::id);
            ASSERT_NE(found, shown.end()) << layer.id.toText().toStdString();
            const auto& mark = found->content.features.at(0).parts.at(0).at(0);
            expectNear("东", mark.x, layer.mark->x(), 0.001);
            expectNear("北", mark.y, layer.mark->y(), 0.001);
        }
    }

    ModalAnswers answers;
    const Client* client = &Clients[0];
    std::vector<Layer> layers;
    int number = 0;
};

TEST(KmlWalk, AFileGetsTheCoordinatesOfTheLayersThatItComesTo)
{
    TakeWalks<KmlDay>({.walks = 2, .steps = 20});
}

} // namespace
