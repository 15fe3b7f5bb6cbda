/** Creates a PDF with one line of text on each page. An empty line gives a page without text. */
export function createTestPdf(...lines: string[]): Buffer {
  // Objects 1 to 3 are the catalog, the page list and the font. Each line then adds a page and its
  // content, so two lines give pages 4 and 6 with contents 5 and 7.
  const kids = lines.map((_, index) => `${4 + index * 2} 0 R`).join(' ');
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${lines.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...lines.flatMap((line, index) => {
      const content = line && `BT /F1 12 Tf 72 720 Td (${line}) Tj ET`;
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents ${5 + index * 2} 0 R /Resources << /Font << /F1 3 0 R >> >> >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ];
    }),
  ];
  let file = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    // Characters equal bytes here, because the file is written as latin1. The first object starts
    // at 9, right after the header line.
    const offset = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  // Includes the free entry 0 that begins the table.
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}`;
  const end = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + table + end, 'latin1');
}

/** Returns the PDF with a password that nobody knows. */
export function lockTestPdf(pdf: Buffer): Buffer {
  const secret = `(${'x'.repeat(32)})`;
  const encryption = `<< /Filter /Standard /V 1 /R 2 /O ${secret} /U ${secret} /P -4 >>`;
  const trailer = `/Root 1 0 R /ID [(x) (x)] /Encrypt ${encryption}`;
  // The trailer comes after all objects and the table, so the longer text does not shift any
  // recorded offset.
  return Buffer.from(pdf.toString('latin1').replace('/Root 1 0 R', trailer), 'latin1');
}
