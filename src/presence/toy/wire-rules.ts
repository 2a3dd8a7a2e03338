/** What the device speaks: its characteristics and its frames. */

interface Characteristic {
  uuid: string
  properties: { write?: boolean; writeWithoutResponse?: boolean; notify?: boolean; indicate?: boolean }
}

export interface GattService {
  uuid: string
  characteristics: Characteristic[]
}

export interface GattPath {
  service: string
  control: Characteristic
  status?: Characteristic
}

const TOY_SERVICE_UUID = '9000'
const TOY_STATUS_UUID = '9001'
const TOY_CONTROL_UUID = '9002'

const FRAME_HEAD = [0xa0, 0x98, 0x02]

export const HANDSHAKE = [5, 8, 7, 9, 1, 3, 2, 4].map((step) => [step, 0])

export const intensityFrame = (level: number): number[] => [...FRAME_HEAD, level, level]

/** Nothing for other bytes. */
export const levelOfFrame = (bytes: number[]): number | undefined =>
  bytes.length === 5 && FRAME_HEAD.every((byte, at) => bytes[at] === byte) ? bytes[3] : undefined

export const isStopFrame = (bytes: number[]): boolean => String(bytes) === String(intensityFrame(0))

export const parseHex = (text: string): number[] => {
  const digits = text.replace(/\s/g, '').replace(/0x/gi, '')
  if (!/^[\da-f]+$/i.test(digits)) throw new Error('无效的十六进制格式，请使用 0-9、A-F 字符')
  if (digits.length % 2) throw new Error('十六进制字符串长度必须是偶数')
  return digits.match(/../g)!.map((pair) => Number.parseInt(pair, 16))
}

export const spellHex = (bytes: number[]): string =>
  bytes.map((byte) => byte.toString(16).toUpperCase().padStart(2, '0')).join(' ')

const shortUuid = (uuid: string): string => {
  const plain = uuid.trim().toLowerCase()
  return (plain.match(/^([\da-f]{4})$/) ?? plain.match(/^0000([\da-f]{4})-0000-1000-8000-00805f9b34fb$/))?.[1] ?? ''
}

export const canNotify = ({ properties }: Characteristic): boolean => Boolean(properties.notify || properties.indicate)

const theOnly = <Entry>(entries: Entry[]): Entry | undefined => (entries.length === 1 ? entries[0] : undefined)

/** Devices of the series differ; where the usual characteristic is missing, one that leaves no doubt serves. */
export const chooseGattPath = (services: GattService[]): GattPath => {
  const all = services.flatMap((service) => service.characteristics.map((control) => ({ service, control })))
  const writable = all.filter(({ control: { properties } }) => properties.write || properties.writeWithoutResponse)
  const chosen =
    writable.find(({ control }) => shortUuid(control.uuid) === TOY_CONTROL_UUID) ??
    theOnly(writable.filter(({ service }) => shortUuid(service.uuid) === TOY_SERVICE_UUID)) ??
    theOnly(writable)
  if (!chosen) {
    const found = all.map(({ service, control }) => `${service.uuid}/${control.uuid}`).join(', ')
    throw new Error(`找不到可写的玩具控制特征（已发现：${found || '未发现任何服务/特征'}）`)
  }
  const { service, control } = chosen
  const status =
    service.characteristics.find(({ uuid }) => shortUuid(uuid) === TOY_STATUS_UUID) ??
    service.characteristics.find((other) => other !== control && canNotify(other))
  return { service: service.uuid, control, status }
}
