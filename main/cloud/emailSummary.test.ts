import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { createPerson } from '../store/directory';
import { document, mention, writeSession } from '../store/testSessions';
import { buildBody, emailSummary, emailSummaryToSelf } from './emailSummary';

const opened = vi.spyOn(platform.system, 'openAddress').mockResolvedValue();
vi.spyOn(platform.system, 'copyText').mockResolvedValue();

async function meetingWith(id: string, summary: string): Promise<void> {
  const kari = await createPerson({ name: 'Kari', email: 'kari@example.com' });
  const ola = await createPerson({ name: 'Ola' });
  const items = [kari, kari, ola].map(({ id: personId, name }, index) =>
    mention(`m${index}`, 'person', name, { personId }),
  );
  await writeSession(
    id,
    { title: 'Åpning & mer' },
    { 'mentions.json': document(id, { items }), 'summary.md': summary },
  );
}

test('a draft goes to whoever has an address, once, and holds the summary', async () => {
  await meetingWith('draft', '# Poles\n\n* **Order** them 👍');
  expect(await emailSummary({ sessionId: 'draft' })).toMatchObject({ opened: true, recipients: 1 });
  const url = new URL(opened.mock.lastCall![0]);
  expect(decodeURIComponent(url.pathname)).toBe('kari@example.com');
  expect(url.searchParams.get('subject')).toBe('Åpning & mer');
  expect(url.searchParams.get('body')).toContain('Poles\r\n- Order them 👍\r\n\r\n— Sent');
});

test('what is too long for a mail program may fit the web mail', async () => {
  await meetingWith('long', 'All is well. '.repeat(150));
  const before = opened.mock.calls.length;
  expect(await emailSummary({ sessionId: 'long' })).toMatchObject({ opened: false, tooLong: true });
  expect(opened.mock.calls.length).toBe(before);
  expect(await emailSummary({ sessionId: 'long', provider: 'gmail' })).toMatchObject({
    opened: true,
  });
});

test('a cut never splits a character', () => {
  for (let room = 200; room < 260; room++) {
    expect(encodeURIComponent(buildBody('👍'.repeat(40), room)).length).toBeLessThanOrEqual(room);
  }
});

test('the account service gets the whole summary, and its refusal becomes a sentence', async () => {
  const asked: unknown[] = [];
  const replies = [{ ok: true, email: 'me@example.com' }, { error: 'rate_limited' }];
  const service = createServer(async (request, response) => {
    let body = '';
    for await (const part of request) body += part;
    asked.push([request.url, JSON.parse(body)]);
    response.end(JSON.stringify(replies.shift()));
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => service.once('listening', resolve));
  vi.stubEnv('ORBELO_ACCOUNT_API', `http://127.0.0.1:${(service.address() as AddressInfo).port}`);
  await writeSession('self', { title: 'Poles' }, { 'summary.md': 'Order them' });
  expect(await emailSummaryToSelf('self')).toEqual({ sent: false, reason: 'not-registered' });
  vi.stubEnv('ORBELO_ACCOUNT_TOKEN', 'secret');
  expect(await emailSummaryToSelf('self')).toEqual({ sent: true, email: 'me@example.com' });
  expect(asked).toMatchObject([['/v1/email/summary', { token: 'secret', subject: 'Poles' }]]);
  expect((await emailSummaryToSelf('self')).reason).toContain('try again tomorrow');
  service.close();
});
