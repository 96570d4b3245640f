/*
 * Draws a decorative picture, hidden from assistive technology, whose `className` is added to the
 * preset colours, while other props are spread last and so replace presets such as the height or
 * stroke width.
 */
import type { SVGProps } from 'react'

/** A speech bubble that looks at you. */
export function HomeIllustration({ className = '', ...props }: SVGProps<SVGSVGElement>) {
  return (
    <svg
      aria-hidden
      height={32}
      viewBox="0 0 40 32"
      className={`fill-[#EDF0F2] stroke-[#899AA9] dark:fill-[#7D90A1] dark:stroke-[#45525F] ${className}`}
      strokeWidth={2}
      strokeLinejoin="round"
      {...props}
    >
      <path d="M12 1h16a11 11 0 0 1 0 24h-8l-8 6v-6a12 12 0 0 1 0-24z" />
      <g className="fill-[#899AA9] dark:fill-[#45525F]" stroke="none">
        <circle cx={15} cy={13} r={2.25} />
        <circle cx={25} cy={13} r={2.25} />
      </g>
    </svg>
  )
}
