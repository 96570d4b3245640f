// Writes small PDF files for tests.
import { deflateSync } from 'node:zlib'

export interface PdfOptions {
  /** Nobody opens it without a password. */
  locked?: boolean
  /** Texts in Japanese, in a font that leaves the meaning of its characters to a map which every reader has. */
  japanese?: boolean
  /** Bytes that no page shows, as a picture would bring them. */
  ballast?: Uint8Array
  /** One more page, of these drawing commands. A few kilobytes of the file can unpack to any size. */
  commands?: Uint8Array
}

/** One text for each page; each line of it stands on its own. */
export function makePdf(pages: readonly string[], { locked, japanese, ballast, commands }: PdfOptions = {}): Buffer {
  const objects: (string | Buffer)[] = []
  const add = (object: string | Buffer) => `${objects.push(object)} 0 R`
  const addStream = (content: Uint8Array, more = '') =>
    add(
      Buffer.concat([
        Buffer.from(`<< /Length ${content.length} ${more} >>\nstream\n`),
        content,
        Buffer.from('\nendstream'),
      ]),
    )

  const catalog = add('')
  const tree = add('')
  const font = add(
    japanese
      ? `<< /Type /Font /Subtype /Type0 /BaseFont /Gothic /Encoding /UniJIS-UTF16-H /DescendantFonts [<<
          /Type /Font /Subtype /CIDFontType0 /BaseFont /Gothic /DW 1000
          /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 5 >>
          /FontDescriptor << /Type /FontDescriptor /FontName /Gothic /Flags 4 /FontBBox [0 -200 1000 900] /ItalicAngle 0
            /Ascent 900 /Descent -200 /CapHeight 700 /StemV 80 >> >>] >>`
      : '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  )
  const hex = (line: string) =>
    (japanese ? Buffer.from(line, 'utf16le').swap16() : Buffer.from(line, 'latin1')).toString('hex')
  const contents = pages.map(text => {
    const lines = text.split('\n').map(line => `<${hex(line)}> Tj 0 -16 Td`)
    return addStream(Buffer.from(`BT /F1 12 Tf 72 720 Td ${lines.join(' ')} ET`))
  })
  if (commands) {
    const packed = deflateSync(deflateSync(commands, { level: 1 }))
    contents.push(addStream(packed, '/Filter [/FlateDecode /FlateDecode]'))
  }
  const kids = contents.map(content =>
    add(`<< /Type /Page /Parent ${tree} /Contents ${content} /Resources << /Font << /F1 ${font} >> >> >>`),
  )
  if (ballast) addStream(ballast)
  objects[0] = `<< /Type /Catalog /Pages ${tree} >>`
  objects[1] = `<< /Type /Pages /Kids [${kids.join(' ')}] /Count ${kids.length} /MediaBox [0 0 612 792] >>`
  const secret = `<${'5a'.repeat(32)}>` // fits no password that anybody would try first
  const lock = locked
    ? `/ID [<01> <01>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O ${secret} /U ${secret} >>`
    : ''

  const pieces: Buffer[] = [Buffer.from('%PDF-1.7\n')]
  let length = pieces[0]!.length
  const places = objects.map((object, index) => {
    const place = length
    const piece = Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), Buffer.from(object), Buffer.from('\nendobj\n')])
    pieces.push(piece)
    length += piece.length
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const size = objects.length + 1
  pieces.push(
    Buffer.from(`xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`),
    Buffer.from(`trailer\n<< /Size ${size} /Root ${catalog} ${lock} >>\nstartxref\n${length}\n%%EOF\n`),
  )
  return Buffer.concat(pieces)
}
