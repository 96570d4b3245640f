import { Avatar } from '@mantine/core'
import {
  IconBrandAirbnb,
  IconBrandAirtable,
  IconBrandApple,
  IconBrandDiscord,
  IconBrandFigma,
  IconBrandFirebase,
  IconBrandGit,
  IconBrandGithub,
  IconBrandGitlab,
  IconBrandGoogleBigQuery,
  IconBrandGoogleDrive,
  IconBrandMonday,
  IconBrandNotion,
  IconBrandSentry,
  IconBrandSlack,
  IconBrandStripe,
  IconBrandSupabase,
  type IconProps,
} from '@tabler/icons-react'
import type { ComponentType } from 'react'
import { IconPicture } from '../../render/model-icon/icon-picture'
import { getIcon } from '../../render/model-icon/icon-pictures'

/** Brands whose picture is drawn with the others of the interface. */
const DRAWN: Readonly<Record<string, ComponentType<IconProps>>> = {
  airbnb: IconBrandAirbnb,
  airtable: IconBrandAirtable,
  apple: IconBrandApple,
  'big-query': IconBrandGoogleBigQuery,
  discord: IconBrandDiscord,
  figma: IconBrandFigma,
  firebase: IconBrandFirebase,
  git: IconBrandGit,
  github: IconBrandGithub,
  gitlab: IconBrandGitlab,
  'google-drive': IconBrandGoogleDrive,
  monday: IconBrandMonday,
  notion: IconBrandNotion,
  sentry: IconBrandSentry,
  slack: IconBrandSlack,
  stripe: IconBrandStripe,
  supabase: IconBrandSupabase,
}

/** Of a server in the registry; its initials where there is no picture. */
export function RegistryIcon({ icon = '', name }: { icon?: string; name: string }) {
  const Drawn = DRAWN[icon]
  const picture = getIcon(icon)
  if (!Drawn && !picture) return <Avatar size={28} name={name.replaceAll('-', ' ')} aria-hidden />
  return (
    <Avatar size={28} aria-hidden>
      {Drawn ? <Drawn size={18} /> : picture && <IconPicture src={picture} size={18} />}
    </Avatar>
  )
}
