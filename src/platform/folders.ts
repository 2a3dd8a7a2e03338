import type { Directory, Encoding } from '@capacitor/filesystem'

// The package's own enums come with code that needs a page.
export const DATA_FOLDER = 'DATA' as Directory
export const DOCUMENTS_FOLDER = 'DOCUMENTS' as Directory
export const CACHE_FOLDER = 'CACHE' as Directory
export const UTF8 = 'utf8' as Encoding
