import { addresses } from '../../../../shared/addresses'

/** Where people sign in, get their key and read about the models. */
export const orvennaPages = {
  home: addresses.orvennaSite,
  firstLogin: `${addresses.orvennaSite}/first-login`,
  signIn: `${addresses.orvennaSite}/sign-in`,
  models: `${addresses.orvennaSite}/models`,
}
