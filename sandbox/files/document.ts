/** Creates a PDF with one page. The font for Chinese text isn't embedded, so the PDF viewer must have it. */
export function drawPdf(title: string, lines: string[]): Buffer {
  // Writes the text as big-endian UTF-16 in hex, which the font's `UniGB-UCS2-H` encoding expects:
  // "A" becomes 0041. Node only encodes little-endian, hence the swap. `down` is relative to the
  // previous line.
  const writeText = (text: string, size: number, down: number) => {
    const hex = Buffer.from(text, 'utf16le').swap16().toString('hex')
    return `/F1 ${size} Tf 0 -${down} Td <${hex}> Tj`
  }
  // Heights count from the bottom of the page: the title is at 776, the first line at 736, the
  // next at 714.
  const page = `BT 64 800 Td ${writeText(title, 20, 24)} ${lines.map((line, n) => writeText(line, 12, n ? 22 : 40)).join(' ')} ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [6 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> /FontDescriptor 7 0 R >>',
    '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >>',
  ]
  let text = '%PDF-1.4\n'
  const places = objects.map((object, n) => {
    // The table needs each object's byte offset. The first is 9, the length of the header.
    const place = text.length
    text += `${n + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = text.length
  text += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  text += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`
  // Latin-1 writes one byte per character, which keeps the offsets counted in characters correct.
  return Buffer.from(text, 'latin1')
}
