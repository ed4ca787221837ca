// The web pages that the application opens in the system browser or in its sign-in window. `auto=1` plays the person:
// the page's form is sent at once, as the account in `as`, or the first one.
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { getCookie } from 'hono/cookie';
import { html } from 'hono/html';
import { signIn } from './accounts';
import { addPayment, buyPack, DECLINED } from './billing';
import { ACCESS_COOKIE, type ServiceEnv } from './http';
import { creditPacks, plans } from './priceList';
import type { Account } from './records';
import type { ServiceState } from './state';

type Markup = ReturnType<typeof html>;

/**
 * Won has no minor unit, so 9900 is shown as ₩9,900 without decimals.
 */
const won = new Intl.NumberFormat('en', { style: 'currency', currency: 'KRW' });

/**
 * The html tag escapes plain strings put into it but inserts the result of another html template
 * as it is. Content therefore has to be built with html; a plain string of markup would show up as
 * text.
 */
const page = (title: string, content: Markup) => html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <title>${title} · Quorvel</title>
    <style>
      :root { color-scheme: dark; font: 14px/1.5 system-ui, sans-serif; background: #131019; color: #f1eef8; }
      body { min-height: 100vh; margin: 0; display: grid; place-items: center; }
      main { box-sizing: border-box; width: min(400px, 100vw); padding: 32px; background: #1c1826; border: 1px solid #3a3250; border-radius: 16px; }
      small { color: #b7a5ff; font-weight: 700; letter-spacing: 0.08em; }
      h1 { margin: 8px 0; font-size: 20px; }
      p { margin: 0 0 20px; color: #b9b1cb; }
      label { display: block; font-weight: 600; }
      select { width: 100%; height: 40px; margin: 6px 0 20px; padding: 0 12px; font: inherit; color: inherit; background: #131019; border: 1px solid #3a3250; border-radius: 8px; }
      button { width: 100%; height: 40px; margin-bottom: 8px; font: inherit; font-weight: 600; color: #fff; background: #6c5cff; border: 0; border-radius: 8px; cursor: pointer; }
      button.quiet { background: #272136; }
      :focus-visible { outline: 2px solid #8b6dff; outline-offset: 2px; }
      dl { display: grid; grid-template-columns: auto 1fr; gap: 8px 16px; margin: 0 0 24px; }
      dt { color: #b9b1cb; }
      dd { margin: 0; text-align: right; overflow-wrap: anywhere; }
      output { display: block; padding: 12px; font: 16px monospace; text-align: center; user-select: all; background: #131019; border-radius: 8px; }
    </style>
  </head>
  <body><main><small>QUORVEL</small><h1>${title}</h1>${content}</main></body>
</html>`;

/** The loopback address that the application listens on; this service sends codes and payments nowhere else. */
function loopback(text: string | undefined): URL | null {
  const url = text !== undefined && URL.canParse(text) ? new URL(text) : null;
  return url?.protocol === 'http:' && url.hostname === '127.0.0.1' ? url : null;
}

function withQuery(url: URL, query: Record<string, string | undefined>): string {
  // Changes the URL it was given. A parameter of the same name is replaced, other ones stay, and
  // undefined values are left out rather than sent as the text "undefined".
  for (const [name, value] of Object.entries(query)) if (value !== undefined) url.searchParams.set(name, value);
  return url.href;
}

/** What the web site sells by itself. */
const webPack = creditPacks[0]!;

const providers: Record<string, string> = { google: 'Google', kakao: 'Kakao' };

/**
 * The origin is a function and is asked anew on each request, so it need not be known yet when the
 * routes are set up.
 */
export function webPages(state: ServiceState, origin: () => string): Hono<ServiceEnv> {
  const pages = new Hono<ServiceEnv>();

  const badRequest = (c: Context, message: string) =>
    c.html(page('This link does not work', html`<p>${message}</p>`), 400);

  const visitor = (c: Context): Account | undefined => {
    // A session decides before the query does: with a valid cookie, `as` is ignored here. Without
    // a session, only `auto` lets the request act as an account.
    const session = state.session(getCookie(c, ACCESS_COOKIE));
    if (session) return state.account(session.email);
    return c.req.query('auto') ? actedAs(c) : undefined;
  };
  const actedAs = (c: Context): Account | undefined => {
    // Does not look at `auto`, so callers have to check it. An unknown address in `as` does not
    // fall back to the first account.
    const email = c.req.query('as');
    return email ? state.account(email) : state.accounts[0];
  };

  /** Where a sign-in leads: a page of this site, or its start page. */
  const destination = (c: Context): URL => {
    const redirect = c.req.query('redirect') ?? '/';
    // A relative path is resolved against this site, so "/auth/native?challenge=x" stays here.
    // Anything that ends up on another origin leads to the start page instead. The comparison
    // needs origin() to be a bare origin without a path or trailing slash, as url.origin has
    // neither.
    const url = URL.canParse(redirect, origin()) ? new URL(redirect, origin()) : new URL(origin());
    return url.origin === origin() ? url : new URL(origin());
  };

  pages.get('/', (c) =>
    c.html(
      page(
        'You are signed in',
        html`<p>You can close this page and return to the app.</p>
          <form method="post"><button class="quiet">Buy ${webPack.credits.toLocaleString('en')} credits here</button></form>`,
      ),
    ),
  );

  /** A purchase that the application has no part in. */
  pages.post('/', (c) => {
    const account = visitor(c);
    if (!account) return badRequest(c, 'Sign in first.');
    state.becomeCustomer(account);
    // The random part gives every purchase an order id of its own, so buying twice makes two
    // distinct orders.
    buyPack(state, account, webPack, `quorvel-web-${randomUUID()}`);
    return c.html(page('Thank you', html`<p>The credits are in your account.</p>`));
  });

  pages.get('/auth/login', (c) => {
    const account = actedAs(c);
    // If `as` names no known account, this falls through to the form. Otherwise `auto` and `as`
    // are passed on, so that the page behind the sign-in is played by the same account without a
    // click.
    if (c.req.query('auto') && account) {
      signIn(c, state, account);
      return c.redirect(withQuery(destination(c), { auto: '1', as: account.email }));
    }
    const provider = providers[c.req.query('provider') ?? ''];
    const options = state.accounts.map(
      ({ email, nickname }) => html`<option value="${email}">${nickname} (${email})</option>`,
    );
    // The form has no action, so the browser posts it to the current address with its query. That
    // is how `redirect` is still there when the POST handler asks for the destination.
    return c.html(
      page(
        provider ? `Continue with ${provider}` : 'Sign in',
        html`<p>Choose an account of the stand-in service.</p>
          <form method="post"><label>Account <select name="email" autofocus>${options}</select></label><button>Sign in</button></form>`,
      ),
    );
  });

  pages.post('/auth/login', async (c) => {
    // A form field can be missing or a file, hence the check for a string before the lookup.
    const email = (await c.req.formData()).get('email');
    const account = typeof email === 'string' ? state.account(email) : undefined;
    if (!account) return badRequest(c, 'There is no such account.');
    signIn(c, state, account);
    // Status 303 makes the browser fetch the destination with GET instead of repeating the POST.
    return c.redirect(destination(c).href, 303);
  });

  pages.get('/auth/native', (c) => {
    const { challenge, redirect_uri } = c.req.query();
    if (!challenge) return badRequest(c, 'The challenge is missing.');
    const account = visitor(c);
    if (!account) {
      // The whole request, challenge and redirect_uri included, travels as one encoded `redirect`
      // value, so the visitor comes back to this same address once signed in. Leaving out the
      // origin keeps it a path of this site.
      const here = new URL(c.req.url);
      return c.redirect(`/auth/login?${new URLSearchParams({ redirect: here.pathname + here.search })}`);
    }
    const receiver = loopback(redirect_uri);
    // Checked before a code is issued. An address that is given but not accepted is an error,
    // whereas no address at all means that the page shows the code for copying.
    if (redirect_uri !== undefined && !receiver) return badRequest(c, 'The code can only be sent to this computer.');
    const code = state.issueSignInCode(account, challenge);
    if (receiver) return c.redirect(withQuery(receiver, { code }));
    return c.html(page('Your sign-in code', html`<p>Copy it into Quorvel Desktop.</p><output>${code}</output>`));
  });

  // Looks up what the query asks for and answers null for an unknown product or kind. Product ids
  // are compared as text because the query holds only strings. Plans with a monthly price of 0
  // cannot be bought, any cycle but ANNUAL counts as monthly, and changing a card costs nothing.
  const order = (c: Context) => {
    const { kind, productId, cycle } = c.req.query();
    const annual = cycle === 'ANNUAL';
    const pack = creditPacks.find(({ id }) => String(id) === productId);
    const plan = plans.find(({ id, monthly }) => String(id) === productId && monthly > 0);
    if (kind === 'card') return { name: 'Change payment card', amount: 0 };
    if (kind === 'credit' && pack) return { name: `${pack.credits.toLocaleString('en')} credits`, amount: pack.amount };
    if (kind === 'plan' && plan) {
      return {
        name: `Quorvel ${plan.label}, ${annual ? 'annual' : 'monthly'}`,
        amount: annual ? plan.annual : plan.monthly,
      };
    }
    return null;
  };

  /** Some services list an order before anybody has paid for it. */
  const openOrder = (c: Context, { name, amount }: { name: string; amount: number }) => {
    // A card change pays for nothing, so it is never listed. An unknown account or a missing order
    // id skips the listing silently, and the checkout goes on.
    const { kind, orderId, email = '' } = c.req.query();
    const account = state.account(email);
    if (state.manner.ordersListed !== 'at checkout' || !account || !orderId || kind === 'card') return;
    const paymentPurpose = kind === 'plan' ? 'SUBSCRIPTION' : 'CREDIT';
    addPayment(state, account, { orderId, orderName: name, paymentPurpose, amount, isOpen: true });
  };

  /** The card of `decline` is good for the checkout, and refused when the payment is confirmed. */
  const finishCheckout = (c: Context, receiver: URL, amount: number, answer: unknown) => {
    // This `state` is the caller's own query value and hides the service state of the outer
    // function. It goes back unchanged with success and failure alike.
    const { kind, state, orderId, customerKey } = c.req.query();
    // The outcome is carried by the key's prefix: for order A1, paying for credits gives "pay_A1",
    // and declining puts DECLINED in place of "pay_".
    const key = (name: string) => `${answer === 'decline' ? DECLINED : name}${orderId}`;
    // Credits are answered with a payment key and the amount. Plans and card changes get an
    // authorization key and the customer key, without any amount.
    const result = {
      state,
      ...(kind === 'credit'
        ? { paymentKey: key('pay_'), orderId, amount: String(amount) }
        : { authKey: key('auth_'), customerKey }),
    };
    const failure = { state, code: 'CANCELED', message: 'The payment was canceled.' };
    // Every answer other than pay and decline counts as canceled, also a missing one.
    return c.redirect(withQuery(receiver, answer === 'pay' || answer === 'decline' ? result : failure), 303);
  };

  pages.on(['GET', 'POST'], '/checkout/native', async (c) => {
    const receiver = loopback(c.req.query('redirectUri'));
    const bought = order(c);
    if (!receiver || !bought) return badRequest(c, 'The order is not valid.');
    // The form posts back to the same address, so receiver and order are worked out again from the
    // query, and only the answer comes from the form. Returning here also keeps the POST from
    // listing the order a second time.
    if (c.req.method === 'POST') {
      return finishCheckout(c, receiver, bought.amount, (await c.req.formData()).get('answer'));
    }
    openOrder(c, bought);
    if (c.req.query('auto')) {
      // In the automatic mode the query may name another amount than the price: amount=1 reports
      // "1" to the receiver for a credit pack, whatever it costs. The listed order keeps the real
      // price.
      const { amount = bought.amount, answer = 'pay' } = c.req.query();
      return finishCheckout(c, receiver, Number(amount), answer);
    }
    return c.html(
      page(
        'Checkout',
        html`<p>No money is moved: this is the stand-in service.</p>
          <dl><dt>Order</dt><dd>${bought.name}</dd><dt>Price</dt><dd>${won.format(bought.amount)}</dd><dt>Customer</dt><dd>${c.req.query('email')}</dd></dl>
          <form method="post"><button name="answer" value="pay" autofocus>Pay</button><button name="answer" value="decline" class="quiet">Pay with a card that is declined afterwards</button><button name="answer" value="cancel" class="quiet">Cancel</button></form>`,
      ),
    );
  });

  pages.get('/mypage/validation', (c) =>
    c.html(page('Region and age', html`<p>Your region and age are verified. Return to Quorvel Desktop.</p>`)),
  );

  return pages;
}
