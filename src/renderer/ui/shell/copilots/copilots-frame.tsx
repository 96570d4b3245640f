/*
 * Puts a shared page frame with title, search and, on small screens, a back button around
 * whichever copilot page is open. The path selects the title, and the search field steers
 * navigation: a text leads to the search page, an empty one leaves it. The field itself lives in
 * the frame, so it isn't bound to one of the pages.
 */
import { IconChevronRight } from '@tabler/icons-react'
import { Outlet, useCanGoBack, useLocation, useNavigate, useRouter } from '@tanstack/react-router'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { Page } from '../../render/frame/page'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { BackButton } from '../../settings/frame/settings-page'
import { ExpandableSearch } from './expandable-search'

const SEARCH_PATH = '/copilots/search'

/**
 * Keys have to equal the whole path. Any other path, such as /copilots itself, gives undefined and
 * gets the general title.
 */
const subPages: Readonly<Record<string, PlainTextKey | undefined>> = {
  '/copilots/featured': 'Parlane Featured',
  '/copilots/my': 'My Created & Added Copilots',
  [SEARCH_PATH]: 'Search',
}

/** Title and search of all pages about copilots. */
export function CopilotsFrame() {
  const t = useTranslate()
  const navigate = useNavigate()
  const { history } = useRouter()
  const canGoBack = useCanGoBack()
  const isSmall = useIsSmallScreen()
  const path = useLocation({ select: ({ pathname }) => pathname })
  const subPage = subPages[path]

  // Going back on an empty text relies on searches sharing one history entry: from /copilots/my,
  // searching 'a', then 'b', then clearing returns to /copilots/my. On other pages an empty text
  // does nothing.
  const search = (text: string) => {
    const isSearching = path === SEARCH_PATH
    // A row of searches is one step back.
    if (text) void navigate({ to: SEARCH_PATH, search: { q: text }, replace: isSearching })
    else if (isSearching) history.back()
  }
  return (
    <Page
      title={subPage && !isSmall ? <SubPageTitle title={t(subPage)} /> : t(subPage ?? 'My Copilots')}
      left={isSmall && canGoBack ? <BackButton onClick={() => history.back()} /> : undefined}
      right={<ExpandableSearch onSearch={search} />}
    >
      <div className="mx-auto flex max-w-5xl flex-col gap-8 p-4 pb-10">
        <Outlet />
      </div>
    </Page>
  )
}

/**
 * Names the parent page as a way back, for wide screens only. The arrow is mirrored where text
 * runs from right to left.
 */
function SubPageTitle({ title }: { title: string }) {
  const t = useTranslate()
  const navigate = useNavigate()
  return (
    <div className="flex items-center gap-1 font-semibold">
      <button
        type="button"
        className="shrink-0 text-tint-secondary hover:text-tint-primary"
        onClick={() => void navigate({ to: '/copilots' })}
      >
        {t('My Copilots')}
      </button>
      <IconChevronRight size={16} aria-hidden className="shrink-0 text-tint-tertiary rtl:-scale-x-100" />
      <h1 className="truncate">{title}</h1>
    </div>
  )
}
