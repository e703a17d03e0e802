/** What can become of an e-mail to a client. The server's `email_status` is the name in lower case. */
export const emailStates = [
  { name: 'Accepted', tone: '_info', description: 'e.lastEmailAccepted' },
  { name: 'Delivered', tone: '_info', description: 'e.lastEmailDelivered' },
  { name: 'Opened', tone: '_ok', description: 'e.lastEmailOpened' },
  { name: 'Clicked', tone: '_ok', description: 'e.lastEmailClicked' },
  { name: 'Rejected', tone: '_danger', description: 'e.lastEmailRejected' },
  { name: 'Bounce', tone: '_danger', description: 'e.lastEmailBounce' },
  { name: 'Complained', tone: '_danger', description: 'e.lastEmailComplained' },
  { name: 'Unsubscribed', tone: '_danger', description: 'e.lastEmailUnsubscribed' },
  { name: 'Error', tone: '_danger', description: 'e.lastEmailError' },
] as const;
