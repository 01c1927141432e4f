#include "ModalAnswers.h"
#include "WorkbenchTest.h"

#include <QRasterWindow>

using namespace JqTest;
using namespace Terrolan;

using EmptyViewHints = WorkbenchTest;

TEST_F(EmptyViewHints, AHintLastsWhileItsViewIsEmptyAndIsNotCaptured)
{
    const QWindow* hint = nullptr;
    for (QObject* child : context().views.window(ViewKind::Planar)->children())
        if (auto* found = qobject_cast<QRasterWindow*>(child))
            hint = found;
    ASSERT_TRUE(hint);
    ASSERT_TRUE(waitUntil([&] { return hint->isVisible(); }));
    const QImage captured = capture(ViewKind::Planar);
    QImage blank = captured;
    blank.fill(captured.pixelColor(0, 0));
    EXPECT_TRUE(captured == blank);

    ModalAnswers answers;
    answers.choose(SamplePath("Terrolan/rasters/village-dom.jdom"));
    run(Command::PlanarDom);
    ASSERT_TRUE(waitUntil([&] { return !hint->isVisible(); }));

    context().layers.removeLayerById(LayerId::fromText(layerIds(ViewKind::Planar).value(0)));
    ASSERT_TRUE(waitUntil([&] { return hint->isVisible(); }));

    run(Command::DrawLine);
    click(ViewKind::Planar, {50, 50});
    EXPECT_TRUE(waitUntil([&] { return !hint->isVisible(); }));
}
