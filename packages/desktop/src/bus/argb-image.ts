import { readFileSync } from 'node:fs'
import { inflateSync } from 'node:zlib'

/** Width, height and the pixels in rows, four bytes each: alpha, red, green, blue. */
export type ArgbImage = readonly [number, number, Buffer]

/** Panels take icons as plain pixels. Reads only the one kind of PNG that we ship: 8-bit RGBA, not interlaced. */
export function readArgbImage(file: string): ArgbImage {
  const png = readFileSync(file)
  const isOurKind = png.length > 33 && png.toString('latin1', 12, 16) === 'IHDR' && png[24] === 8 && png[25] === 6
  if (!isOurKind || png[28] !== 0) throw new Error(`${file} is no 8-bit RGBA PNG image.`)
  const width = png.readUInt32BE(16)
  const height = png.readUInt32BE(20)
  const pixels = unfilter(inflateSync(Buffer.concat(imageChunks(png))), width * 4, height)
  for (let i = 0; i < pixels.length; i += 4) pixels.writeUInt32BE(rgbaToArgb(pixels.readUInt32BE(i)), i)
  return [width, height, pixels]
}

function imageChunks(png: Buffer): Buffer[] {
  const chunks: Buffer[] = []
  for (let at = 8; at + 12 <= png.length; at += 12 + png.readUInt32BE(at)) {
    const length = png.readUInt32BE(at)
    if (png.toString('latin1', at + 4, at + 8) === 'IDAT') chunks.push(png.subarray(at + 8, at + 8 + length))
  }
  return chunks
}

/** Each row begins with the number of its filter, which says what was taken away from every byte of it. */
function unfilter(raw: Buffer, rowLength: number, height: number): Buffer {
  const pixels = Buffer.alloc(rowLength * height)
  for (let y = 0; y < height; y++) {
    const rowStart = y * (rowLength + 1)
    for (let x = 0; x < rowLength; x++) {
      const at = y * rowLength + x
      const left = x >= 4 ? pixels[at - 4] : 0
      const above = y > 0 ? pixels[at - rowLength] : 0
      const aboveLeft = x >= 4 && y > 0 ? pixels[at - rowLength - 4] : 0
      const takenAway = [0, left, above, (left + above) >> 1, nearest(left, above, aboveLeft)]
      pixels[at] = raw[rowStart + 1 + x] + takenAway[raw[rowStart]]
    }
  }
  return pixels
}

/** Which neighbour comes nearest to left + above - aboveLeft. */
function nearest(left: number, above: number, aboveLeft: number): number {
  const fromLeft = Math.abs(above - aboveLeft)
  const fromAbove = Math.abs(left - aboveLeft)
  const fromAboveLeft = Math.abs(left + above - 2 * aboveLeft)
  if (fromLeft <= fromAbove && fromLeft <= fromAboveLeft) return left
  return fromAbove <= fromAboveLeft ? above : aboveLeft
}

function rgbaToArgb(rgba: number): number {
  return ((rgba >>> 8) | (rgba << 24)) >>> 0
}
