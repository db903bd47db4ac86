/** For how many pixels a browser takes memory to draw the image. Of a damaged one nothing is drawn. */
export function pixelsOf(mimeType: string, bytes: Uint8Array): number {
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  try {
    switch (mimeType) {
      case 'image/gif':
        return pixelsOfGif(data)
      case 'image/jpeg':
        return pixelsOfJpeg(data)
      case 'image/webp':
        return pixelsOfWebp(data)
      default:
        return data.readUInt32BE(16) * data.readUInt32BE(20)
    }
  } catch {
    return 0
  }
}

/** It is drawn as large as its first picture, whatever size stands at its head. */
function pixelsOfGif(data: Buffer): number {
  const colours = data[10] & 0x80 ? 2 << (data[10] & 7) : 0
  let place = 13 + 3 * colours
  // Comments and the like, each in parts that begin with their length.
  while (data[place] === 0x21) {
    for (place += 2; data[place] > 0; ) place += data[place] + 1
    place++
  }
  const [left, top, width, height] = [1, 3, 5, 7].map((offset) => data.readUInt16LE(place + offset))
  return Math.max(data.readUInt16LE(6), left + width) * Math.max(data.readUInt16LE(8), top + height)
}

/** The largest that is named: the others are thumbnails. What stands before a size stands nowhere in the pictures themselves. */
function pixelsOfJpeg(data: Buffer): number {
  let most = 0
  for (let place = 0; place + 9 <= data.length; place++) {
    if (data[place] !== 0xff || data[place + 1] >> 4 !== 0xc) continue
    const isSize = data[place + 2] === 0 && data[place + 3] <= 20 && data[place + 4] === 8
    if (isSize) most = Math.max(most, data.readUInt16BE(place + 5) * data.readUInt16BE(place + 7))
  }
  return most
}

/** There are three kinds of pictures in it, and each writes its size in its own way. */
function pixelsOfWebp(data: Buffer): number {
  switch (data.toString('latin1', 12, 16)) {
    case 'VP8X':
      return (data.readUIntLE(24, 3) + 1) * (data.readUIntLE(27, 3) + 1)
    case 'VP8L': {
      const sides = data.readUInt32LE(21)
      return ((sides & 0x3fff) + 1) * (((sides >> 14) & 0x3fff) + 1)
    }
    default:
      return (data.readUInt16LE(26) & 0x3fff) * (data.readUInt16LE(28) & 0x3fff)
  }
}
