import type { CSSProperties } from 'react'

/** Three pictures on a table, in colours that go with the one that people have chosen for the program. */
export function CreatorIllustration() {
  return (
    <svg aria-hidden width={216} height={128} viewBox="0 0 216 128" className="creator-illustration">
      <Picture place="translate(16 30) rotate(-9 38 38)" turn={-80} sun={[52, 24, 7]} />
      <Picture place="translate(124 30) rotate(9 38 38)" turn={70} sun={[22, 20, 8]} />
      <Picture place="translate(62 12) scale(1.21)" turn={0} sun={[48, 32, 10]} />
    </svg>
  )
}

interface PictureProps {
  place: string
  /** How far its colours are from the program's, in degrees. */
  turn: number
  /** Its place and its size. */
  sun: [x: number, y: number, radius: number]
}

function Picture({ place, turn, sun: [x, y, radius] }: PictureProps) {
  return (
    <g transform={place} style={{ '--turn': turn } as CSSProperties}>
      <rect width={76} height={76} rx={10} className="frame" />
      <svg aria-hidden x={5} y={5} width={66} height={66} viewBox="0 0 66 66">
        <rect width={66} height={66} rx={6} className="sky" />
        <circle cx={x} cy={y} r={radius} className="sun" />
        <path d="M0 44 q10 -14 20 -4 t18 -4 t28 4 V60 a6 6 0 0 1 -6 6 H6 a6 6 0 0 1 -6 -6z" className="hills" />
        <path d="M0 54 q14 -10 28 -2 t38 -4 V60 a6 6 0 0 1 -6 6 H6 a6 6 0 0 1 -6 -6z" className="shore" />
      </svg>
    </g>
  )
}
