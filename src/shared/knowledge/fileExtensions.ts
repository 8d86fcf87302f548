/** Every list of file extensions that the program goes by: without dots, in lower case. */
const extensions = (names: string): readonly string[] => names.split(' ')

/** What the deployment keeps as a document with a text of its own. */
export const TEXT_DOCUMENT_EXTENSIONS = extensions('md markdown mdx html htm txt json yaml yml')
export const IMAGE_EXTENSIONS = extensions('avif bmp gif ico jpeg jpg png svg tif tiff webp')
export const OTHER_ASSET_EXTENSIONS = extensions(
  '7z csv doc docx gz odp ods odt pdf ppt pptx rar tar tgz tsv xls xlsx zip',
)
/** What a page can show by itself. */
export const SHOWN_IMAGE_EXTENSIONS = extensions('png jpg jpeg gif webp avif svg bmp apng ico')

/** What can go with a message to an agent. */
export const CHAT_ATTACHMENT_EXTENSIONS = extensions(
  'md markdown mdx html htm txt csv tsv json yaml yml png jpg jpeg gif webp docx xlsx pptx pdf zip tar gz tgz 7z rar',
)
/** What can go with an e-mail. */
export const EMAIL_ATTACHMENT_EXTENSIONS = extensions(
  'txt md markdown csv tsv html htm pdf png jpg jpeg gif webp docx xlsx pptx zip 7z rar tar gz tgz tar.gz',
)

/** For the `accept` of a file picker. */
export const acceptedFiles = (list: readonly string[]): string =>
  list.map((extension) => `.${extension}`).join(',')

export const hasExtension = (filename: string, list: readonly string[]): boolean =>
  list.some((extension) => filename.trim().toLowerCase().endsWith(`.${extension}`))
