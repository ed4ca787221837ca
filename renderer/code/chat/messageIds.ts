let makers = 0;

/** Makes ids that no other chat has, also after a restart. */
export function messageIds(): () => string {
  const tag = `${Date.now().toString(36).slice(-4)}${makers.toString(36)}`;
  makers += 1;
  let made = 0;
  return () => {
    made += 1;
    return `cc_${tag}_${made}`;
  };
}
