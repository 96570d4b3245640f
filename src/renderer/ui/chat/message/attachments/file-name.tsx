import { withoutDirections } from '../../../../../shared/files/file-name'

/** On one line. Of a name that is too long for it the end stays: there it says which of several files this is. */
export function FileName({ name: given }: { name: string }) {
  const name = withoutDirections(given)
  // Letters of other scripts join each other, and must not be torn apart where the name fits.
  const end = name.length > SHORT ? (/[ -~]{0,10}$/.exec(name)?.[0] ?? '') : ''
  if (!end) {
    return (
      <span dir="auto" className="block w-fit max-w-full truncate">
        {name}
      </span>
    )
  }
  return (
    <>
      <span className="sr-only">{name}</span>
      <span aria-hidden dir="auto" className="flex w-fit max-w-full whitespace-pre">
        <span className="overflow-hidden text-ellipsis">{name.slice(0, -end.length)}</span>
        <span className="shrink-0">{end}</span>
      </span>
    </>
  )
}

/** Fits everywhere. */
const SHORT = 14
