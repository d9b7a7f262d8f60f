/**
 * Words the settings for an alert on a low organization balance, which goes by email to the
 * organization's owner and is triggered below the threshold.
 */
export default {
  alertThresholdLabel: 'Balance alert threshold',
  balanceAlertConfigSaved: 'Balance alert settings saved',
  balanceAlertDescription:
    'When the balance in the organization falls below this value, Vavuze ZI will send an email notification to the organization owner.',
  balanceAlertSet: 'Balance Alert is set',
  balanceAlertSettings: 'Balance Alert settings',
  enableBalanceAlert: 'Enable Balance Alert',
}
