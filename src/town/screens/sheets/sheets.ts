/*
 * The functions that make sheets are turned here into the functions that open them, so that sheets
 * can lead to one another through `town.sheets`. Most are simply made and shown; a place or an
 * invitation may turn out not to exist and is checked first.
 */
import { invitationSheet, invitationsSheet, inviteFormSheet } from './invitations'
import { memoriesSheet, placesSheet, visitsSheet } from './lists'
import { memoryFormSheet } from './memory-form'
import { districtsSheet, menuSheet, unlocksSheet } from './menu'
import { daySheet, peopleSheet } from './people'
import { homeFormSheet, homesSheet } from './places/homes'
import { favouriteFormSheet, favouritesSheet, placeFormSheet } from './places/own-places'
import { placeSheet } from './places/place'
import type { Sheet, Town, TownSheets } from './town'

export const createSheets = (town: Town): TownSheets => {
  // Binds the town and passes on the other arguments: `homeFormSheet(town, personId)` becomes
  // `homeForm(personId)`. A click handler given directly would pass its event as well, which
  // matters for `unlocks` with its optional role.
  const opener =
    <Given extends unknown[]>(make: (town: Town, ...given: Given) => Sheet) =>
    (...given: Given) =>
      town.show(make(town, ...given))
  return {
    districts: opener(districtsSheet),
    menu: opener(menuSheet),
    place(placeId) {
      const sheet = placeSheet(town, placeId)
      // For an unknown place the present sheet simply stays, without a word.
      if (sheet) town.show(sheet)
    },
    places: opener(placesSheet),
    visits: opener(visitsSheet),
    memories: opener(memoriesSheet),
    memoryForm: opener(memoryFormSheet),
    people: opener(peopleSheet),
    day: opener(daySheet),
    invitations: opener(invitationsSheet),
    invitation(invitationId) {
      const sheet = invitationSheet(town, invitationId)
      if (sheet) town.show(sheet)
      else town.say('这份邀请已不存在')
    },
    inviteForm: opener(inviteFormSheet),
    homes: opener(homesSheet),
    homeForm: opener(homeFormSheet),
    unlocks: opener(unlocksSheet),
    placeForm: opener(placeFormSheet),
    favourites: opener(favouritesSheet),
    favouriteForm: opener(favouriteFormSheet),
  }
}
