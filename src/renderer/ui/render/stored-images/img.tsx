interface ImgProps {
  src: string
  alt?: string
  className?: string
  onClick?(): void
  onError?(): void
}

/** A picture from an address, no larger than the box around it. */
export function Img({ src, alt = '', className = '', ...others }: ImgProps) {
  return <img {...others} src={src} alt={alt} className={`max-h-full max-w-full ${className}`.trim()} />
}
