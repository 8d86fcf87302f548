/** A PDF with one line of text a page, as small as one can be. */
export function pdfOf(title: string, pages: number): Uint8Array<ArrayBuffer> {
  // Only printable ASCII stays, so one character is one byte and string lengths serve as byte
  // counts below. Brackets and backslashes would otherwise disturb the PDF string.
  const line = title.replace(/[^ -~]/g, '').replace(/[()\\]/g, '\\$&')
  const numbers = Array.from({ length: pages }, (_, index) => index)
  // An object's number is its position plus one. Three fixed objects come first, then two for each
  // page: with two pages, pages are 4 and 6, their contents 5 and 7.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages} /Kids [${numbers.map((page) => `${4 + 2 * page} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...numbers.flatMap((page) => {
      const text = `BT /F1 20 Tf 72 740 Td (${line}, page ${page + 1}) Tj ET`
      const resources = '/Resources << /Font << /F1 3 0 R >> >>'
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] ${resources} /Contents ${5 + 2 * page} 0 R >>`,
        `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
      ]
    }),
  ]
  let file = '%PDF-1.4\n'
  const places = objects.map((object, index) => {
    // Taken before the object is appended; the first one starts at 9, right after the header line.
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  // Counts the free entry 0 too.
  const size = objects.length + 1
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`
  const end = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return new Uint8Array(Buffer.from(file + table + end, 'latin1'))
}
