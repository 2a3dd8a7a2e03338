/*
 * Turns a server's untyped answer into star cards, skipping entries that cannot be shown, and
 * tells whether two cards stand for the same one on a server.
 */
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { StarCardFields, StarMapCard } from '../types'

export interface ServerStarCard extends StarCardFields {
  serverId: string
  serverPlace: string
  characterId: string
  /** 0 when the server's time says nothing. */
  createdAt: number
  updatedAt: number
}

/**
 * `Date.parse` gives NaN for text it cannot read, and `|| 0` turns that into 0.
 */
const timeOf = (value: unknown): number => Date.parse(textOf(value)) || 0

/** The cards of a server's answer that can be shown. */
export const readServerCards = (value: unknown, serverPlace: string): ServerStarCard[] =>
  listOf(value).flatMap((given) => {
    const { id, characterId, title, body, cardDate, tags, createdAt, updatedAt } = recordOf(given)
    const texts = [title, body, cardDate]
    // An entry without an id, or whose title, body or date is not a string, yields an empty array,
    // which `flatMap` drops. An empty title, body or date still passes.
    if (!textOf(id) || texts.some((text) => typeof text !== 'string')) return []
    return {
      serverId: textOf(id),
      serverPlace,
      characterId: textOf(characterId),
      title: textOf(title),
      body: textOf(body),
      cardDate: textOf(cardDate),
      tags: listOf(tags).filter((tag): tag is string => typeof tag === 'string'),
      createdAt: timeOf(createdAt),
      updatedAt: timeOf(updatedAt),
    }
  })

type ServerName = Pick<StarMapCard, 'serverId' | 'serverPlace'>

/** Ids count only together with their server. */
export const hasSameServerId = (a: ServerName, b: ServerName): boolean =>
  a.serverId === b.serverId && a.serverPlace === b.serverPlace
