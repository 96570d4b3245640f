import type { SessionType } from '../../../../shared/session/session'

/** The outlines of Tabler's "message-circle", "photo" and "help-circle". */
const outlines: Record<SessionType, string> = {
  chat: 'M3 20l1.3-3.9c-2.324-3.437-1.426-7.872 2.1-10.374c3.526-2.501 8.59-2.296 11.845.48c3.255 2.777 3.695 7.266 1.029 10.501c-2.666 3.235-7.615 4.215-11.574 2.293l-4.7 1',
  picture:
    'M15 8h.01M3 6a3 3 0 0 1 3-3h12a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3h-12a3 3 0 0 1-3-3zM3 16l5-5c.928-.893 2.072-.893 3 0l5 5M14 14l1-1c.928-.893 2.072-.893 3 0l3 3',
  guide: 'M3 12a9 9 0 1 0 18 0a9 9 0 0 0-18 0M12 16v.01M12 13a2 2 0 0 0 .914-3.782a1.98 1.98 0 0 0-2.414.483',
}

/** Dozens of rows are drawn within one frame of fast scrolling, so this is a single path that the style sheet paints. */
export function SessionIcon({ type = 'chat' }: { type?: SessionType }) {
  return (
    <svg className="session-icon" viewBox="0 0 24 24" aria-hidden>
      <path d={outlines[type]} />
    </svg>
  )
}
