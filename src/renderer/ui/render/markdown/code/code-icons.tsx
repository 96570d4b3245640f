/*
 * Finds the icon for the language of a code block. Most come from Tabler; Java and Dart have paths
 * of their own, drawn by a shared SVG frame that takes the same size and title props. Lookups go
 * by the name in capitals, and a language that isn't in the table gets a general code icon.
 */
import {
  IconAtom,
  IconBrandCpp,
  IconBrandCSharp,
  IconBrandDocker,
  IconBrandGolang,
  IconBrandJavascript,
  IconBrandKotlin,
  IconBrandPhp,
  IconBrandPowershell,
  IconBrandPython,
  IconBrandRust,
  IconBrandSass,
  IconBrandSwift,
  IconBrandTypescript,
  IconBrandVue,
  IconCode,
  IconFileTypeCss,
  IconFileTypeCsv,
  IconFileTypeHtml,
  IconFileTypeSql,
  IconFileTypeSvg,
  IconFileTypeTxt,
  IconFileTypeXml,
  IconJson,
} from '@tabler/icons-react'
import type { ComponentType, SVGProps } from 'react'

export interface CodeIconProps extends SVGProps<SVGSVGElement> {
  /**
   * A number of pixels or a CSS length; the icons drawn here are 24 without it.
   */
  size?: number | string
  /** For screen readers; without it they pass the icon by. */
  title?: string
}

/** By the language in capitals. */
export const CodeIcons: Partial<Record<string, ComponentType<CodeIconProps>>> = {
  HTML: IconFileTypeHtml,
  XML: IconFileTypeXml,
  JSON: IconJson,
  CSS: IconFileTypeCss,
  SASS: IconBrandSass,
  SCSS: IconBrandSass,
  CSV: IconFileTypeCsv,
  SVG: IconFileTypeSvg,
  TEXT: IconFileTypeTxt,
  JAVASCRIPT: IconBrandJavascript,
  JS: IconBrandJavascript,
  TYPESCRIPT: IconBrandTypescript,
  TS: IconBrandTypescript,
  JSX: IconAtom,
  TSX: IconAtom,
  VUE: IconBrandVue,
  JAVA: JavaIcon,
  SWIFT: IconBrandSwift,
  KOTLIN: IconBrandKotlin,
  PYTHON: IconBrandPython,
  PY: IconBrandPython,
  PHP: IconBrandPhp,
  GO: IconBrandGolang,
  GOLANG: IconBrandGolang,
  CPP: IconBrandCpp,
  CSHARP: IconBrandCSharp,
  RUST: IconBrandRust,
  BASH: IconBrandPowershell,
  SHELL: IconBrandPowershell,
  POWERSHELL: IconBrandPowershell,
  SQL: IconFileTypeSql,
  MYSQL: IconFileTypeSql,
  DOCKER: IconBrandDocker,
  DOCKERFILE: IconBrandDocker,
  DART: DartIcon,
}

export function LanguageIcon({ language }: { language: string }) {
  // The keys are in capitals, so "ts" and "Ts" both find TS. A language without an entry, such as
  // "haskell", gets IconCode.
  const Icon = CodeIcons[language.toUpperCase()] ?? IconCode
  // Hidden from screen readers because the block's header writes the language beside it.
  return <Icon size={16} aria-hidden />
}

/** A cup with steam. */
function JavaIcon(props: CodeIconProps) {
  // As a function declaration JavaIcon is hoisted, so the table above can refer to it; a const
  // would not be set yet when the table is built. The path comes after the spread, so no prop can
  // replace it.
  return (
    <Drawing
      {...props}
      path="M341 358c-83-98 70-146 4-256l56-34c88 144-64 190 4 250zm176 0c-83-98 70-146 4-256l56-34c88 144-64 190 4 250zM192 426h544v54h32a138 138 0 0 1 0 276h-53a181 181 0 0 1-160 98H373a181 181 0 0 1-181-181zm64 64v183c0 65 52 117 117 117h182c65 0 117-52 117-117V490zm480 54v129l-3 19h35a74 74 0 0 0 0-148zM170 896h588v64H170z"
    />
  )
}

/** A dart of folded paper. */
function DartIcon(props: CodeIconProps) {
  return <Drawing {...props} path="M64 474 949 75 550 960 440 584zm161-3 234 69 246-246zm483-132L484 563l69 234z" />
}

/**
 * The paths are drawn on a grid of 1024 units, which the viewBox fits to any size. A title becomes
 * the aria-label and makes the icon visible to screen readers; without one it is hidden. The other
 * attributes come last, so a caller can override the fill or the aria values.
 */
function Drawing({ path, size = 24, title, ...attributes }: CodeIconProps & { path: string }) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 1024 1024"
      fill="currentColor"
      aria-label={title}
      aria-hidden={!title}
      {...attributes}
    >
      <path d={path} />
    </svg>
  )
}
