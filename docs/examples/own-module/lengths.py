def describe(image):
    millimetres = [count * size for count, size in zip(image.size3D(), image.voxelSize())]
    return "%.0f x %.0f x %.0f mm" % tuple(millimetres)
