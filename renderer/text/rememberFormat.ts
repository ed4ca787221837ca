/** Caches formatters by language: making one takes as long as using it hundreds of times. */
export function rememberFormat<Options, Format>(
  create: (locale: string, options?: Options) => Format,
): (locale: string, options?: Options) => Format {
  const known = new Map<string, Format>();
  return (locale, options) => {
    const key = `${locale} ${JSON.stringify(options)}`;
    const format = known.get(key) ?? create(locale, options);
    known.set(key, format);
    return format;
  };
}
