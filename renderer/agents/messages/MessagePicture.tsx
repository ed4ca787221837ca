import { Image } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { getRuntimeConfig } from '../../core/runtimeConfig';
import { useUiText } from '../../text';

/** The service's web site, with the hosts that it keeps its files on. */
function isOfService(address: string): boolean {
  if (!URL.canParse(address, document.baseURI)) return false;
  const service = new URL(getRuntimeConfig().quorvelWebUrl);
  const { protocol, hostname } = new URL(address, document.baseURI);
  const site = service.hostname.replace(/^www\./, '');
  return protocol === service.protocol && (hostname === site || hostname.endsWith(`.${site}`));
}

/**
 * A picture of a text. An address can carry away what the agent has read, so nothing is loaded from elsewhere before
 * somebody has seen where it comes from.
 */
export function MessagePicture({ src, alt, ...image }: ComponentProps<'img'> & { src: string }) {
  const text = useUiText();
  const [wanted, setWanted] = useState<string | null>(null);
  if (wanted === src || isOfService(src)) return <img {...image} src={src} alt={alt} loading="lazy" />;
  return (
    <button
      type="button"
      className="quorvel-picture-elsewhere"
      onClick={(event) => {
        // The button can stand in a link.
        event.preventDefault();
        event.stopPropagation();
        setWanted(src);
      }}
    >
      <Image aria-hidden />
      <span className="[overflow-wrap:anywhere]">
        <b className="block">{[text('Show image'), alt].filter(Boolean).join(': ')}</b> {src}
      </span>
    </button>
  );
}
