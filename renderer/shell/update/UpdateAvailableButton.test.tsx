import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { UpdateAvailableButton } from './UpdateAvailableButton';

const show = () =>
  render(<UpdateAvailableButton collapsed={false} />, {
    wrapper: (props) => <ServicesProvider services={{} as AppServices} {...props} />,
  });

it('offers the newer version, and says when its download could not be opened', async () => {
  let isRefused = true;
  const bridge = installFakeBridge(({ op }) => {
    if (op === 'get') return { currentVersion: '0.9.0' };
    if (isRefused) throw new Error('No browser');
  });
  show();
  const button = await screen.findByRole('button', { name: 'Download new version · v0.9.0' });
  await userEvent.click(button);
  expect((await screen.findByRole('alert')).textContent).toBe('Could not open download. Please try again.');
  isRefused = false;
  await userEvent.click(button);
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
  expect(bridge.argsOf('open')).toHaveLength(2);
});

it('stays away while there is none', async () => {
  const bridge = installFakeBridge(() => null);
  const { container } = show();
  await waitFor(() => expect(bridge.argsOf('get')).toHaveLength(1));
  expect(container.textContent).toBe('');
});
