// The volume display by its pixels: white splats on black show the opacity of the whole cube.
#include <gtest/gtest.h>

#include "devices/common/device_state.hh"
#include "mesh3d/volume.hh"
#include "zolpa/devices/texture.h"

using namespace zl;
using namespace zl::test;

namespace
{

TEST(VolumePixels, TheOpacityGrowsWithTheWayInside)
{
    constexpr int size = 200;
    GRAPHICDEVICE *dev = graphic_device();
    ASSERT_STREQ(dev->isa->name, "GraphicOgl");
    set(dev, G_RESOLUTION, std::array{size, size});
    set(dev, G_BACKGROUND_COLOR, Vec3());
    const SavedMatrix projection(dev, G_MATRIX_PROJECTION), view(dev, G_MATRIX_VIEW);
    TurnedCube turned({1, 2, 3}, 1);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, turned.turn);

    // Without a texture the opacity is interpolated between the corners, and so a little too small.
    for (auto [mode, tolerance] : {std::pair(G_TEXTURE, 0.025), {G_PATCH, 0.06}})
        for (const MeshOptions &options :
             std::vector<MeshOptions>{{tetrahedra, 3, 0, 0.5, -0.5}, {mixed_3d, 2, 1, -0.5, 0.5}}) {
            ReferenceMesh cube(options);
            cube.mesh->access_capability = MESH_ACCESS_SORTED;
            send(GenMesh3d, "vol-set-splat-type", options.levels ? 4 : 2);
            send(dev, "set-glbl-gr-ptch", mode);
            send(dev, "set-grid-patch", mode);
            dev->clear();
            ASSERT_TRUE(send(cube.mesh, "volume-disp"));
            static unsigned char pixels[size][size][3];
            int format = G_RGB, wrong = 0;
            send(dev, "read-window", 0, 0, size, size, &format, &pixels[0]);
            for (int row = 0; row < size; row++)
                for (int column = 0; column < size; column++) {
                    const double depth =
                        turned.depth_at((column + 0.5) * 2 / size - 1, (row + 0.5) * 2 / size - 1);
                    wrong +=
                        std::abs(pixels[row][column][0] / 255.0 - 1 + std::exp(-depth)) > tolerance;
                }
            EXPECT_LE(wrong, 8) << mode << " " << options.shape; // where a corner meets an edge
        }
}

} // namespace
