// Which files people can attach. The end of a name decides, in capitals too.

export const pdfExts = ['.pdf']
/**
 * Holds .pdf as well, so isOfficeFilePath is true for "a.pdf" just as isPdfFilePath is: callers
 * that treat the two differently must ask for PDF first. supportedExts gets .pdf only from here.
 */
export const officeExts = ['.pdf', '.docx', '.pptx', '.xlsx', '.odt', '.odp', '.ods']
export const epubExts = ['.epub']
export const textExts = list(`
  .txt .md .mdx .html .htm .xml .json .yaml .yml .csv .tsv .ini .log .rtf .tex .srt .xhtml .nfo .conf .config .env .rst
  .php .js .ts .jsp .aspx .bat .sh .py .rb .pl .sql .css .less .scss .sass .styl .coffee .ino .asm .go .scala .swift .kt
  .rs .lua .groovy .dart .hs .clj .cljs .elm .erl .ex .exs .pug .haml .slim .tpl .ejs .hbs .mustache .jade .twig .blade
  .vue .jsx .tsx .graphql .gql .proto .thrift .toml .edn .cake .ctp .cfm .cfc .m .mm .gradle .kts .java .cs .c .h .cpp
  .hpp .cc .cxx .mjs .typ .patch .diff .gitpatch .gitignore`)

/** Large files of these kinds can be indexed and searched. */
export const sessionAttachmentRagExts = list(`
  .pdf .docx .pptx .odt .odp .epub .txt .md .mdx .html .htm .xhtml .xml .json .jsonl .yaml .yml .ini .log`)

/**
 * The order shows in the picker's string, which the test expects to begin with .pdf and end with
 * .numbers. Whatever is added here needs an entry in DROPPED_TYPES too, or that test fails.
 */
const supportedExts = [...officeExts, ...textExts, ...epubExts, '.numbers']

/** The first kind that fits names what was refused. */
const REFUSED_KINDS = {
  iwork: list('.pages .key'),
  audio: list('.mp3 .wav .flac .aac .ogg .wma .m4a .aiff .alac .ape .opus .mid .midi'),
  video: list('.mp4 .avi .mkv .mov .wmv .flv .webm .m4v .mpeg .mpg .3gp .ts'),
  binary: list('.exe .dll .so .dylib .bin .dat .dmg .iso .img .app .msi .deb .rpm'),
  archive: list('.zip .rar .7z .tar .gz .bz2 .xz .tgz'),
  image: list('.psd .ai .sketch .fig .xd .raw .cr2 .nef .arw .dng .heic'),
}
export type UnsupportedFileType = keyof typeof REFUSED_KINDS

export const isPdfFilePath = (name: string) => endsIn(name, pdfExts)
export const isOfficeFilePath = (name: string) => endsIn(name, officeExts)
export const isEpubFilePath = (name: string) => endsIn(name, epubExts)
export const isTextFilePath = (name: string) => endsIn(name, textExts)
/**
 * Narrower than support for some kinds: "table.xlsx" and "table.csv" are supported files, yet
 * false here.
 */
export const isSessionAttachmentRagSupportedFilePath = (name: string) => endsIn(name, sessionAttachmentRagExts)
/**
 * .numbers is in none of the lists above, so for "report.numbers" this is true while the other
 * checks are all false.
 */
export const isSupportedFile = (name: string) => endsIn(name, supportedExts)

/** Why a file is refused, where its name tells; only for one that is not supported. */
export function getUnsupportedFileType(name: string): UnsupportedFileType | null {
  const kinds = Object.keys(REFUSED_KINDS) as UnsupportedFileType[]
  // Does not ask whether the file is supported: "clip.ts" gives 'video' although it counts as
  // text, so isSupportedFile has to be asked first. "backup.tar.gz" gives 'archive' by its .gz,
  // and "notes" gives null.
  return kinds.find(kind => endsIn(name, REFUSED_KINDS[kind])) ?? null
}

/** For the `accept` of a file picker. */
export const getFileAcceptString = () => supportedExts.join(',')

/** What may be dropped: files of a media type, or with one of its extensions. */
export const getFileAcceptConfig = (): Readonly<Record<string, readonly string[]>> => DROPPED_TYPES

export function mayBeDropped({ name, type }: { name: string; type: string }): boolean {
  return Object.entries(DROPPED_TYPES).some(
    ([accepted, extensions]) =>
      type === accepted || type.startsWith(accepted.replace(/\*$/, '')) || endsIn(name, extensions),
  )
}

const DROPPED_TYPES = {
  'image/*': list('.jpg .jpeg .png'),
  'text/plain': list('.txt .log .nfo .ini .conf .config .env .typ .patch .diff .gitpatch .gitignore'),
  'text/markdown': list('.md .mdx'),
  'text/html': list('.html .htm .xhtml'),
  'text/xml': list('.xml'),
  'text/csv': list('.csv .tsv'),
  'text/css': list('.css .less .scss .sass .styl'),
  'application/json': list('.json'),
  'application/javascript': list('.js .jsx .mjs'),
  'application/typescript': list('.ts .tsx'),
  'text/x-python': list('.py'),
  'text/x-java': list('.java'),
  'text/x-c': list('.c .h'),
  'text/x-c++': list('.cpp .hpp .cc .cxx'),
  'text/x-csharp': list('.cs'),
  'text/x-ruby': list('.rb'),
  'text/x-go': list('.go'),
  'text/x-rust': list('.rs'),
  'text/x-swift': list('.swift'),
  'text/x-kotlin': list('.kt .kts'),
  'text/x-scala': list('.scala'),
  'application/pdf': list('.pdf'),
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': list('.docx'),
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': list('.pptx'),
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': list('.xlsx'),
  'application/vnd.oasis.opendocument.text': list('.odt'),
  'application/vnd.oasis.opendocument.presentation': list('.odp'),
  'application/vnd.oasis.opendocument.spreadsheet': list('.ods'),
  'application/vnd.apple.numbers': list('.numbers'),
  'application/epub+zip': list('.epub'),
  'application/octet-stream': list(`
    .yaml .yml .toml .rtf .tex .srt .rst .php .sh .bat .pl .sql .coffee .ino .asm .lua .groovy .dart .hs .clj .cljs .elm
    .erl .ex .exs .pug .haml .slim .tpl .ejs .hbs .mustache .jade .twig .blade .vue .graphql .gql .proto .thrift .edn .cake
    .ctp .cfm .cfc .m .mm .gradle .jsp .aspx`),
}

function endsIn(name: string, extensions: readonly string[]): boolean {
  // Only the name is lower-cased, so the lists must be written in small letters. They need their
  // dots too: "c" in place of ".c" would fit "music".
  const lowerCased = name.toLowerCase()
  return extensions.some(extension => lowerCased.endsWith(extension))
}

/**
 * Has to stay a function declaration: the constants above call it while the module loads, before
 * this line is reached.
 */
function list(extensions: string): string[] {
  // Without the trim, a list that starts with a line break would get "" as its first entry, and
  // every name ends with that.
  return extensions.trim().split(/\s+/)
}
