/*
 * Carries out the app's file calls on real files in a disk folder inside the device's folder. A
 * place, made of a path and perhaps a directory name, first becomes an absolute path as the phone
 * spells it, and then a file on this computer. Replies use only the phone's spelling, so a URI
 * from one call can serve as the path of a later one. Refusals go through one helper that gives
 * them numbered codes. The writing methods and copy also take a share, the fraction of the bytes
 * that reaches the file.
 */
import {
  appendFileSync,
  closeSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmdirSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, normalize } from 'node:path'
import type { FileInfo, FilesystemPlugin } from '@capacitor/filesystem'
import type { Device } from '../device'
import { type NativePlugin, refuse } from '../plugin'

const androidHome = '/data/user/0/app.vemo'
const iosHome = '/var/mobile/Containers/Data/Application/vemo'

/**
 * DATA and LIBRARY are one folder here, so a file written under one name is found under the other.
 */
const androidFolders: Record<string, string> = {
  DATA: `${androidHome}/files`,
  LIBRARY: `${androidHome}/files`,
  CACHE: `${androidHome}/cache`,
  DOCUMENTS: '/storage/emulated/0/Documents',
  EXTERNAL: '/storage/emulated/0/Android/data/app.vemo/files',
  EXTERNAL_CACHE: '/storage/emulated/0/Android/data/app.vemo/cache',
  EXTERNAL_STORAGE: '/storage/emulated/0',
}

/**
 * DATA and DOCUMENTS are one folder here. NoCloud and Caches lie inside LIBRARY, so listing that
 * shows them too.
 */
const iosFolders: Record<string, string> = {
  DATA: `${iosHome}/Documents`,
  DOCUMENTS: `${iosHome}/Documents`,
  LIBRARY: `${iosHome}/Library`,
  LIBRARY_NO_CLOUD: `${iosHome}/Library/NoCloud`,
  CACHE: `${iosHome}/Library/Caches`,
  TEMPORARY: `${iosHome}/tmp`,
}

interface Place {
  path: string
  directory?: string
}

/**
 * Pads the number to four digits: 8 gives OS-PLUG-FILE-0008. The return type never lets callers
 * put it after ?? and go on with a value that is surely there.
 */
const fileError = (number: number, message: string): never =>
  refuse(message, `OS-PLUG-FILE-${`${number}`.padStart(4, '0')}`)
const missing = (method: string, path: string) =>
  fileError(8, `'${method}' failed because file at '${path}' does not exist.`)
const noParent = () =>
  fileError(11, 'Missing parent directory – possibly recursive=false was passed or parent directory creation failed.')
const invalid = (method: string) => fileError(5, `The '${method}' input parameters aren't valid.`)

const statOrNull = (file: string): Stats | null => statSync(file, { throwIfNoEntry: false }) ?? null

/** Where a path of the phone lies inside the device's folder; nothing leads out of it. */
export const fileOnDevice = (device: Device, phonePath: string): string =>
  join(device.folder, 'disk', normalize(`/${phonePath}`))

/** The files of the app, with the errors of the real plugin. A write happens in place, so a cut leaves a part of it. */
export const createFilesystem = (device: Device): NativePlugin<FilesystemPlugin> => {
  const folders = device.platform === 'ios' ? iosFolders : androidFolders
  // The roots must exist before the first write, because writing straight into one without
  // recursive is refused when the parent is missing. The recursive option lets a later start find
  // them already made.
  for (const folder of Object.values(folders)) mkdirSync(fileOnDevice(device, folder), { recursive: true })

  const phonePath = ({ path, directory }: Place): string => {
    if (typeof path !== 'string') return invalid('path')
    if (!directory) return decodeURIComponent(path.replace(/^file:\/\//, ''))
    // A directory that the platform's table lacks is refused with code 6; otherwise the text
    // 'undefined' would become part of the path.
    return normalize(`${folders[directory] ?? fileError(6, `Invalid '${path}' path.`)}/${path}`)
  }
  // Encodes what phonePath decodes: 'my file' goes out as my%20file and comes back as the same
  // path.
  const uriOf = (place: Place) => `file://${encodeURI(phonePath(place))}`
  const real = (place: Place) => fileOnDevice(device, phonePath(place))

  // With an encoding the data is text, without one it is base64. A data URL's head is cut off at
  // the first comma; with no comma, indexOf gives -1 and the slice starts at 0, so everything
  // stays.
  const bytesOf = (method: string, data: unknown, encoding?: string): Buffer => {
    if (typeof data !== 'string') return invalid(method)
    if (encoding) return Buffer.from(data, encoding === 'utf16' ? 'utf16le' : 'utf8')
    const base64 = data.slice(data.indexOf(',') + 1)
    const bytes = Buffer.from(base64, 'base64')
    // Buffer.from skips characters that are not base64 instead of throwing, so only the length
    // betrays them. 'aGk=' has three characters without padding, which promise floor(9 / 4) = 2
    // bytes and give 2. 'a*k=' promises 2 as well but gives 1, and is refused.
    const expected = Math.floor((base64.replace(/=+$/, '').length * 3) / 4)
    return bytes.length === expected ? bytes : invalid(method)
  }

  // The ctime given to the app is the time of creation, not Node's ctime, which also moves when
  // only a file's attributes change.
  const infoOf = (place: Place, stats: Stats): FileInfo => ({
    name: basename(phonePath(place)),
    type: stats.isDirectory() ? 'directory' : 'file',
    size: stats.size,
    ctime: Math.round(stats.birthtimeMs),
    mtime: Math.round(stats.mtimeMs),
    uri: uriOf(place),
  })

  const makeParent = (file: string, recursive?: boolean) => {
    if (existsSync(dirname(file))) return
    // noParent throws, so the folders below are made only when recursive is set.
    if (!recursive) noParent()
    mkdirSync(dirname(file), { recursive: true })
  }

  // Serves both deleteFile and rmdir. deleteFile passes no recursive, so it removes an empty
  // folder but refuses a filled one with code 12.
  const remove = (method: string, place: Place, recursive?: boolean) => {
    const file = real(place)
    const stats = statOrNull(file) ?? missing(method, place.path)
    if (!stats.isDirectory()) return rmSync(file)
    if (recursive) return rmSync(file, { recursive: true })
    if (readdirSync(file).length > 0) {
      fileError(12, 'Cannot delete directory with children; received recursive=false but directory has contents.')
    }
    rmdirSync(file)
  }

  // Checks both ends before rename or copy touches anything. The source comes first, so code 8
  // wins when both are missing; the target's parent is not created.
  const twoPlaces = (method: string, from: Place, to: Place): [string, string] => {
    const [source, target] = [real(from), real(to)]
    if (!existsSync(source)) missing(method, from.path)
    if (!existsSync(dirname(target))) noParent()
    return [source, target]
  }

  return {
    checkPermissions: () => ({ publicStorage: 'granted' }),
    requestPermissions: () => ({ publicStorage: 'granted' }),

    writeFile: ({ data, encoding, recursive, ...place }, share) => {
      const bytes = bytesOf('writeFile', data, encoding)
      const file = real(place)
      makeParent(file, recursive)
      // With a share of 0.5, ten bytes leave five. The old content is lost even then, since
      // writeFileSync empties the file first.
      writeFileSync(file, bytes.subarray(0, Math.floor(bytes.length * share)))
      return { uri: uriOf(place) }
    },
    appendFile: ({ data, encoding, ...place }, share) => {
      const bytes = bytesOf('appendFile', data, encoding)
      const file = real(place)
      // A missing file is created by the append, but a missing folder is refused, as recursive is
      // not passed.
      makeParent(file)
      appendFileSync(file, bytes.subarray(0, Math.floor(bytes.length * share)))
    },
    readFile: ({ encoding, offset = 0, length, ...place }) => {
      const file = real(place)
      const stats = statOrNull(file) ?? missing('readFile', place.path)
      if (stats.isDirectory()) fileError(9, "'readFile' not supported for directories.")
      // A length of 0 or none means up to the end. With size 10, offset 8 and length 5 the buffer
      // gets min(5, 2) = 2 bytes; an offset past the end gives an empty one.
      const bytes = Buffer.alloc(Math.max(0, Math.min(length || stats.size, stats.size - offset)))
      const handle = openSync(file, 'r')
      readSync(handle, bytes, 0, bytes.length, offset)
      closeSync(handle)
      return { data: bytes.toString(encoding === 'utf16' ? 'utf16le' : encoding ? 'utf8' : 'base64') }
    },
    deleteFile: (place) => remove('deleteFile', place),
    rmdir: ({ recursive, ...place }) => remove('rmdir', place, recursive),
    mkdir: ({ recursive, ...place }) => {
      const folder = real(place)
      // An existing folder is refused even with recursive, which here only allows the parents to
      // be made.
      if (existsSync(folder)) {
        fileError(10, `Directory at '${place.path}' already exists, cannot be overwritten.`)
      }
      makeParent(folder, recursive)
      mkdirSync(folder)
    },
    readdir: (place) => {
      const folder = real(place)
      if (!existsSync(folder)) missing('readdir', place.path)
      // Keeps the directory name, so that infoOf builds each URI from the same root.
      const inside = (name: string) => ({ ...place, path: `${place.path}/${name}` })
      return { files: readdirSync(folder).map((name) => infoOf(inside(name), statSync(join(folder, name)))) }
    },
    getUri: (place) => ({ uri: uriOf(place) }),
    stat: (place) => infoOf(place, statOrNull(real(place)) ?? missing('stat', place.path)),
    rename: ({ from, to, directory, toDirectory = directory }) => {
      renameSync(...twoPlaces('rename', { path: from, directory }, { path: to, directory: toDirectory }))
    },
    copy: ({ from, to, directory, toDirectory = directory }, share) => {
      const target = { path: to, directory: toDirectory }
      const [source, file] = twoPlaces('copy', { path: from, directory }, target)
      if (share === 1) copyFileSync(source, file)
      else writeFileSync(file, readFileSync(source).subarray(0, Math.floor(statSync(source).size * share)))
      return { uri: uriOf(target) }
    },
  }
}
