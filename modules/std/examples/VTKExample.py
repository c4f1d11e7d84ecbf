"""An orange surface inside a blue haze, both from one made-up volume."""

import vtkmodules.vtkRenderingVolumeOpenGL2  # brings the code that draws volumes
from vtkmodules.vtkCommonDataModel import vtkPiecewiseFunction
from vtkmodules.vtkFiltersCore import vtkFlyingEdges3D
from vtkmodules.vtkImagingCore import vtkRTAnalyticSource
from vtkmodules.vtkRenderingCore import vtkActor, vtkColorTransferFunction, vtkPolyDataMapper, vtkRenderer, vtkVolume
from vtkmodules.vtkRenderingVolume import vtkGPUVolumeRayCastMapper

source = vtkRTAnalyticSource()
source.SetWholeExtent(-24, 24, -24, 24, -24, 24)
source.SetXFreq(12)
source.SetYFreq(9)
source.SetZFreq(10)
surface = vtkFlyingEdges3D()
surface.SetInputConnection(source.GetOutputPort())


def surfaceActor():
    mapper = vtkPolyDataMapper()
    mapper.SetInputConnection(surface.GetOutputPort())
    mapper.ScalarVisibilityOff()
    actor = vtkActor()
    actor.SetMapper(mapper)
    actor.GetProperty().SetColor(0.93, 0.55, 0.2)
    actor.GetProperty().SetSpecular(0.3)
    actor.GetProperty().SetSpecularPower(30)
    return actor


def haze():
    colours = vtkColorTransferFunction()
    colours.AddRGBPoint(0, 0.2, 0.55, 1)
    opacities = vtkPiecewiseFunction()
    for value, opacity in (105, 0), (120, 0.04), (150, 0):
        opacities.AddPoint(value, opacity)
    mapper = vtkGPUVolumeRayCastMapper()
    mapper.SetInputConnection(source.GetOutputPort())
    volume = vtkVolume()
    volume.SetMapper(mapper)
    volume.GetProperty().SetColor(colours)
    volume.GetProperty().SetScalarOpacity(opacities)
    volume.GetProperty().SetInterpolationTypeToLinear()
    return volume


def build():
    # Windows can share the data, but each needs actors and mappers of its own.
    for view in "view", "secondView":
        renderer = vtkRenderer(ctx.field(view + ".address").value)
        renderer.SetBackground(0.15, 0.2, 0.24)
        renderer.AddActor(surfaceActor())
        renderer.AddVolume(haze())
        renderer.GetActiveCamera().Azimuth(30)
        renderer.GetActiveCamera().Elevation(20)
        renderer.ResetCamera(source.GetWholeExtent())
        renderer.GetActiveCamera().Zoom(1.4)
    showLevel()


def showLevel(*field):
    surface.SetValue(0, ctx.field("level").value)
    ctx.field("outputRenderer").touch()
    ctx.field("outputvtkKXQtRenderWindow").touch()


def showSecond():
    # Beside the lower right corner of the first, as far as the screen allows.
    right, bottom = 0x2, 0x40
    first = ctx.window()
    second = ctx.showWindow("second")
    second.moveTo(first, right | bottom)
    second.fitIntoScreen()
