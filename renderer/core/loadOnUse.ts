/** The asynchronous methods: only they can wait for their own code. */
type LaterMethod<Service> = {
  [Name in keyof Service]-?: Service[Name] extends (...args: never[]) => Promise<unknown> ? Name : never;
}[keyof Service];

/**
 * A lazy service: its code is loaded with the first call of one of these methods. For what a workspace needs and the
 * first screen doesn't: `boot` builds every service at the start.
 */
export function loadOnUse<Service, Name extends LaterMethod<Service>>(
  load: () => Promise<Service>,
  methods: readonly Name[],
): Pick<Service, Name> {
  let loading: Promise<Service> | null = null;
  let loaded: Service | null = null;
  const find = async () => {
    try {
      loading ??= load();
      loaded = await loading;
      return loaded;
    } catch (error) {
      // The next call tries again.
      loading = null;
      throw error;
    }
  };
  const call =
    (name: Name) =>
    (...args: unknown[]) => {
      const run = (service: Service) =>
        (service[name] as (...args: unknown[]) => Promise<unknown>).apply(service, args);
      // Without a delay once the service is loaded: the next call finds this one begun.
      return loaded ? run(loaded) : find().then(run);
    };
  return Object.fromEntries(methods.map((name) => [name, call(name)])) as Pick<Service, Name>;
}
