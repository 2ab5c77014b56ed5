/*
 * Puts the built-in rules together into two categories and gives each rule the severity and the
 * thresholds it runs with. The exported object maps ids to the classes themselves, so whoever uses
 * it creates the instances.
 */
import { AuditCategory } from '../audit-category.ts';
import { Severity } from '../results/audit-results.ts';
import { BrowserCacheControlRule, ProxyCacheControlRule } from './caching-rules.ts';
import { CookieSizeRule, StaticCookielessRule } from './cookie-rules.ts';
import {
  CombineCssResourcesRule,
  CombineJsResourcesRule,
  GzipRule,
  MinimizeDnsLookupsRule,
  ParallelizeDownloadRule,
} from './network-rules.ts';
import { ImageDimensionsRule } from './page/image-dimensions-rule.ts';
import { CssInHeadRule, StylesScriptsOrderRule } from './page/markup-rules.ts';
import { UnusedCssRule } from './page/unused-css-rule.ts';
import { VendorPrefixedCSSProperties } from './page/vendor-prefixed-rule.ts';

class PagePerformance extends AuditCategory {
  static readonly AuditCategoryName = 'Web Page Performance';

  /**
   * Set for the whole category. The network category does not set it, although its two cookie
   * rules declare the same need for themselves.
   */
  readonly needsPage = true;

  constructor() {
    super(PagePerformance.AuditCategoryName);
  }

  protected initialize(): void {
    this.addRule(new UnusedCssRule(), Severity.Warning);
    this.addRule(new CssInHeadRule(), Severity.Severe);
    this.addRule(new StylesScriptsOrderRule(), Severity.Severe);
    this.addRule(new VendorPrefixedCSSProperties(), Severity.Warning);
  }
}

class NetworkUtilization extends AuditCategory {
  static readonly AuditCategoryName = 'Network Utilization';

  constructor() {
    super(NetworkUtilization.AuditCategoryName);
  }

  protected initialize(): void {
    this.addRule(new GzipRule(), Severity.Severe);
    this.addRule(new ImageDimensionsRule(), Severity.Warning);
    // Lists hosts whose average cookie size is above 400 and below 1000 bytes; the limit of 1000
    // for a single cookie is fixed in the rule.
    this.addRule(new CookieSizeRule(400), Severity.Warning);
    // Five different static addresses that carried cookies are enough for a report; four are not,
    // however often they were fetched.
    this.addRule(new StaticCookielessRule(5), Severity.Warning);
    this.addRule(new CombineJsResourcesRule(2), Severity.Severe);
    this.addRule(new CombineCssResourcesRule(2), Severity.Severe);
    // Four host names that serve a single request each are still accepted, the fifth brings the
    // report.
    this.addRule(new MinimizeDnsLookupsRule(4), Severity.Warning);
    this.addRule(new ParallelizeDownloadRule(4, 10, 0.5), Severity.Warning);
    this.addRule(new BrowserCacheControlRule(), Severity.Severe);
    this.addRule(new ProxyCacheControlRule(), Severity.Warning);
  }
}

/** The built-in categories by their ids. */
export const AuditCategories = { PagePerformance, NetworkUtilization };
