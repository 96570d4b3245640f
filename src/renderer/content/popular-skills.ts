/*
 * Holds a fixed list of skills and gives each the address of its page at the marketplace. The
 * entries are written by hand without that address; one pass over them at the end joins the origin
 * from the shared addresses, the source and the last part of the path, and drops the field that
 * served only this purpose. This happens once, when the module is loaded, so the origin has to be
 * known by then. Nothing is fetched or sorted here: numbers and order stay as they are written.
 */
import { addresses } from '../../shared/addresses'

/** A skill as its marketplace knows it. */
export interface PopularSkill {
  /**
   * Also ends the homepage unless the entry has a marketplaceId, so a new name moves the link as
   * well. 'pdf' from 'anthropics/skills' leads to the path anthropics/skills/pdf.
   */
  name: string
  /** By which the marketplace calls it, where neither the name nor the end of the homepage does. */
  skillId?: string
  /**
   * Only for display and part of no address, so it can be reworded freely: 'pdf' is shown as "PDF
   * Processing".
   */
  title: string
  /**
   * Reaches the exported list unchanged, in one plain sentence without markup.
   */
  description: string
  /** The repository on GitHub, as "owner/repo". */
  source: string
  /** How often it was installed when this list was made. */
  installs: number
  /**
   * Derived and never written by hand. For 'database-optimization' it ends with
   * 'sql-optimization-patterns', its marketplaceId. For 'vercel-react-best-practices' it ends with
   * the name, although that entry has a skillId: the skillId plays no part in the address.
   */
  homepage: string
}

/** Stand-ins for two collections whose true names are not known yet. With a dot in it, nobody can take the owner's name. */
const COLLECTION_A = 'collection-a.example/skills'
/**
 * Keeps the form "owner/repo" with one slash, because it goes into the homepage as two parts of
 * the path. Five entries use it, so a change here alters the source and the homepage of all five
 * together, and the same holds for COLLECTION_A.
 */
const COLLECTION_B = 'collection-b.example/skills'

/**
 * What is written by hand for a skill. Leaving out homepage lets the compiler refuse one typed
 * into the list, where it would compete with the derived one. marketplaceId exists only here: the
 * map at the end takes it out of each entry, so users of the exported list never see it.
 */
interface Entry extends Omit<PopularSkill, 'homepage'> {
  /** How the address of its page ends, where not with the name. */
  marketplaceId?: string
}

/**
 * The position decides what is shown first, not the number of installs: 'test-driven-development'
 * with 8,700 stands before 'writing-plans' with 9,000 and 'code-review' with 12,000. The
 * underscores in the numbers only group digits. Four entries have a marketplaceId because their
 * page ends otherwise than their name, as 'technical-writing' does with 'writing-skills'. When
 * adding a skill, compare the end of its page's address with the name, for a difference left out
 * here gives a wrong link and no error.
 */
const entries: readonly Entry[] = [
  {
    name: 'find-skills',
    title: 'Find Skills',
    description: 'Looks for a skill that fits the task at hand, and proposes to install it.',
    source: 'vercel-labs/skills',
    installs: 223_200,
  },
  {
    name: 'vercel-react-best-practices',
    skillId: 'react-best-practices',
    title: 'Vercel React Best Practices',
    description: 'How to write React and Next.js components that load and draw quickly.',
    source: 'vercel-labs/agent-skills',
    installs: 130_500,
  },
  {
    name: 'web-design-guidelines',
    title: 'Web Design Guidelines',
    description: 'Reviews the code of an interface: accessibility, forms, motion, typography.',
    source: 'vercel-labs/agent-skills',
    installs: 98_000,
  },
  {
    name: 'remotion-best-practices',
    title: 'Remotion Best Practices',
    description: 'How to make videos from React components with Remotion.',
    source: 'remotion-dev/skills',
    installs: 89_400,
  },
  {
    name: 'frontend-design',
    title: 'Frontend Design',
    description: 'Gives pages and components a look of their own that does not seem generated.',
    source: 'anthropics/skills',
    installs: 67_400,
  },
  {
    name: 'agent-browser',
    title: 'Agent Browser',
    description: 'Operates a browser from the command line: opens pages, fills in forms, takes screenshots.',
    source: 'vercel-labs/agent-browser',
    installs: 34_900,
  },
  {
    name: 'browser-use',
    title: 'Browser Use',
    description: 'Works through tasks on web sites by itself, from research to filling in forms.',
    source: 'browser-use/browser-use',
    installs: 28_800,
  },
  {
    name: 'brainstorming',
    title: 'Brainstorming',
    description: 'Turns a rough idea into a clear design by asking questions before any work begins.',
    source: COLLECTION_A,
    installs: 19_000,
  },
  {
    name: 'supabase-postgres-best-practices',
    title: 'Supabase PostgreSQL Best Practices',
    description: 'How to write fast queries, sound schemas and safe access rules for PostgreSQL.',
    source: 'supabase/agent-skills',
    installs: 17_200,
  },
  {
    name: 'pdf',
    title: 'PDF Processing',
    description: 'Reads, fills in, joins, splits and creates PDF files.',
    source: 'anthropics/skills',
    installs: 14_300,
  },
  {
    name: 'systematic-debugging',
    title: 'Systematic Debugging',
    description: 'Finds the cause of a fault step by step before anything is changed.',
    source: COLLECTION_A,
    installs: 10_400,
  },
  {
    name: 'test-driven-development',
    title: 'Test-Driven Development',
    description: 'Writes a test that fails first, and then the code that makes it pass.',
    source: COLLECTION_A,
    installs: 8_700,
  },
  {
    name: 'writing-plans',
    title: 'Writing Plans',
    description: 'Breaks a large task into small steps that can be followed and checked one by one.',
    source: COLLECTION_A,
    installs: 9_000,
  },
  {
    name: 'code-review',
    title: 'Code Review',
    description: 'Reads changes to code for faults, weak spots and what will be hard to maintain.',
    source: 'anthropics/skills',
    installs: 12_000,
  },
  {
    name: 'api-design',
    title: 'API Design',
    marketplaceId: 'api-design-principles',
    description: 'How to design REST and GraphQL interfaces that are consistent and can grow.',
    source: COLLECTION_B,
    installs: 4_500,
  },
  {
    name: 'database-optimization',
    title: 'Database Optimization',
    marketplaceId: 'sql-optimization-patterns',
    description: 'Makes slow SQL queries fast with indexes, query plans and better schemas.',
    source: COLLECTION_B,
    installs: 3_300,
  },
  {
    name: 'technical-writing',
    title: 'Technical Writing',
    marketplaceId: 'writing-skills',
    description: 'How to write instructions that are clear, complete and easy to follow.',
    source: COLLECTION_A,
    installs: 6_200,
  },
  {
    name: 'architecture-patterns',
    title: 'Architecture Patterns',
    description: 'Structures a backend so that its parts can be tested and replaced.',
    source: COLLECTION_B,
    installs: 3_600,
  },
  {
    name: 'error-handling',
    title: 'Error Handling Patterns',
    marketplaceId: 'error-handling-patterns',
    description: 'How programs deal with failures without hiding them or falling over.',
    source: COLLECTION_B,
    installs: 2_800,
  },
  {
    name: 'responsive-design',
    title: 'Responsive Design',
    description: 'Lays out pages that fit every screen, from phones to wide monitors.',
    source: COLLECTION_B,
    installs: 3_000,
  },
]

/** What people are offered before they search, in this order. */
export const SKILLS_POPULAR: readonly PopularSkill[] = entries.map(({ marketplaceId, ...skill }) => ({
  ...skill,
  homepage: `${addresses.skillsMarketplaceOrigin}/${skill.source}/${marketplaceId ?? skill.name}`,
}))
