"""Writes src/theme/emoji.woff2. Run it after updating twemoji-colr-font; it needs fonttools and brotli.

Chromium drops U+FE0F before it looks for ligatures, so with the package's font keycaps are blank and joined emoji fall
apart. This lists each ligature that contains the selector a second time without it.
"""
from copy import copy

from fontTools.ttLib import TTFont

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

font.save("src/theme/emoji.woff2")
