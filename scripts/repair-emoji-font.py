"""Writes src/theme/emoji.woff2. Run it after updating twemoji-colr-font; it needs fonttools and brotli.

Chromium drops U+FE0F before it looks for ligatures, so with the package's font keycaps are blank and joined emoji fall
apart. This lists each ligature that contains the selector a second time without it.

Flags get a faint outline, without which white ones cannot be told from a white card.
"""
import re
from copy import copy

from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont
from fontTools.ttLib.tables.C_O_L_R_ import LayerRecord
from fontTools.ttLib.tables.C_P_A_L_ import Color

font = TTFont("node_modules/twemoji-colr-font/twemoji.woff2", recalcTimestamp=False)
selector = font.getBestCmap()[0xFE0F]

for lookup in font["GSUB"].table.LookupList.Lookup:
    for table in lookup.SubTable:
        for ligatures in getattr(table, "ExtSubTable", table).ligatures.values():
            known = {tuple(each.Component) for each in ligatures}
            for ligature in list(ligatures):
                short = copy(ligature)
                short.Component = [glyph for glyph in ligature.Component if glyph != selector]
                if short.Component and tuple(short.Component) not in known:
                    known.add(tuple(short.Component))
                    ligatures.append(short)
            # The first match wins, so longer sequences must come first.
            ligatures.sort(key=lambda each: -len(each.Component))

shapes = font["glyf"]
layers = font["COLR"].ColorLayers
palettes = font["CPAL"]


def bounds(glyphs):
    """Left, bottom, right and top."""
    return [
        min(glyph.xMin for glyph in glyphs),
        min(glyph.yMin for glyph in glyphs),
        max(glyph.xMax for glyph in glyphs),
        max(glyph.yMax for glyph in glyphs),
    ]


def outline(shape, width):
    """The edge of the shape, as a line that lies inside it."""
    left, bottom, right, top = bounds([shape])

    def inset(x, y):
        return (
            round(left + width + (x - left) * (1 - 2 * width / (right - left))),
            round(bottom + width + (y - bottom) * (1 - 2 * width / (top - bottom))),
        )

    outer = [(point, flag & 1) for point, flag in zip(shape.coordinates, shape.flags)]
    pen = TTGlyphPen(None)
    # The inner contour runs the other way round, and so cuts out a hole.
    for contour in outer, [(inset(*point), on_curve) for point, on_curve in reversed(outer)]:
        while not contour[0][1]:
            contour = contour[1:] + contour[:1]
        pen.moveTo(contour[0][0])
        curve = []
        for point, on_curve in contour[1:] + contour[:1]:
            curve.append(point)
            if on_curve:
                pen.qCurveTo(*curve)
                curve = []
        pen.closePath()
    return pen.glyph()


field = shapes[layers["u1f1ef_1f1f5"][0].name]
font.setGlyphOrder([*font.getGlyphOrder(), "flag_outline"])
shapes["flag_outline"] = outline(field, width=18)
font["hmtx"]["flag_outline"] = font["hmtx"]["u1f1ef_1f1f5"]
for palette in palettes.palettes:
    palette.append(Color(red=0, green=0, blue=0, alpha=60))
line = LayerRecord("flag_outline", palettes.numPaletteEntries)
palettes.numPaletteEntries += 1

for name, parts in layers.items():
    # A few flags, such as Nepal's, have another shape.
    if re.fullmatch("u1f1.._1f1..", name) and bounds([shapes[part.name] for part in parts]) == bounds([field]):
        parts.append(line)

font.save("src/theme/emoji.woff2")
