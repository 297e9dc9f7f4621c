// Runs behind the library's own text, in a process of its own: the file comes in at 3, the first column goes out.
const { read, utils } = exports;

/** More rows no such file can have, whatever it says of itself. */
const MOST_ROWS = 65_536;
const FIRST_COLUMN = { s: { c: 0, r: 0 }, e: { c: 0, r: MOST_ROWS - 1 } };

const { Sheets, SheetNames } = read(process.getBuiltinModule('node:fs').readFileSync(3), { sheetRows: MOST_ROWS });
// Cells as they are, and not as they look: a long number would become "8.6138E+12".
const rows = utils.sheet_to_json(Sheets[SheetNames[0]], { header: 1, raw: true, range: FIRST_COLUMN });
process.stdout.write(JSON.stringify(rows.map(([cell]) => String(cell ?? ''))));
